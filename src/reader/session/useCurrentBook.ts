// The book that a reader shows. After a reload of the window it is the same one.

import { useEffect } from "react";
import { rememberedInWindow, rememberInWindow } from "@/device/storage/windowMemory";
import type { Book } from "@/kit/records/records";
import { ConfigService } from "@/kit/settings/configService";
import { navigation } from "@/services/navigation";
import { DatabaseService } from "@/services/records/databaseService";
import { useManagerStore } from "@/stores/managerStore";

const MEMORY = "open-book";

export function useCurrentBook(): Book | null {
  const book = useManagerStore((state) => state.currentBook);
  const { key } = book;
  useEffect(() => {
    if (key) rememberInWindow(MEMORY, key);
    else void findLastBook();
  }, [key]);
  return key ? book : null;
}

/** In a new window it is the book that was read last. */
async function findLastBook(): Promise<void> {
  const key = rememberedInWindow(MEMORY) || ConfigService.getAllListConfig("recentBooks")[0];
  const book = key ? await DatabaseService.getRecord(key, "books") : null;
  if (book) useManagerStore.getState().setCurrentBook(book);
  else navigation.replace("/");
}
