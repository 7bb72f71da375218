// The book that a reader shows. After a reload of the window it is the one that was read last.

import { useEffect } from "react";
import type { Book } from "@/kit/records/records";
import { ConfigService } from "@/kit/settings/configService";
import { navigation } from "@/services/navigation";
import { DatabaseService } from "@/services/records/databaseService";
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
