// The book that a reader shows. A window that was reloaded has none yet: it goes on with the one that was read last.

import { useEffect } from "react";
import { ConfigService } from "@/kit/configService";
import type { Book } from "@/kit/records";
import { DatabaseService } from "@/services/databaseService";
import { navigation } from "@/services/navigation";
import { useManagerStore } from "@/stores/managerStore";

export function useCurrentBook(): Book | null {
  const book = useManagerStore((state) => state.currentBook);
  const isMissing = book.key === "";
  useEffect(() => {
    if (isMissing) void findLastBook();
  }, [isMissing]);
  return isMissing ? null : book;
}

async function findLastBook(): Promise<void> {
  const [key] = ConfigService.getAllListConfig("recentBooks");
  const book = key ? await DatabaseService.getRecord(key, "books") : null;
  if (book) useManagerStore.getState().setCurrentBook(book);
  else navigation.replace("/");
}
