// The books that the sheet of many books offers, those that it shows, and those that are ticked.

import { useState } from "react";
import { outsideTrash } from "@/kit/library/trash";
import { i18n } from "@/locales/i18n";
import { BookUtil } from "@/services/library/bookUtil";
import { getDuplicateBooks, getInvalidBooks } from "@/services/library/leftovers";
import { DatabaseService } from "@/services/records/databaseService";
import { toast } from "@/services/toast";
import { type SelectBookMode, useManagerStore } from "@/stores/managerStore";
import { useAnswer } from "../base/useAnswer";

const keysOf = (books: readonly { key: string }[]) => books.map(({ key }) => key);

async function offeredBooks(mode: SelectBookMode): Promise<readonly string[]> {
  if (mode === "deleteDuplicate") return keysOf(await getDuplicateBooks());
  if (mode !== "deleteInvalid") return outsideTrash(await DatabaseService.getAllRecordKeys("books"));
  try {
    return keysOf(await getInvalidBooks());
  } catch (error) {
    console.error("The drive's books cannot be listed", error);
    toast.error(i18n.t("Connection failed"));
    return [];
  }
}

export function useBookChoice(mode: SelectBookMode) {
  const [query, setQuery] = useState("");
  /** In the order in which they were ticked. */
  const [selection, setSelection] = useState<ReadonlySet<string>>(new Set());
  const renderFlag = useManagerStore((state) => state.renderFlag);
  const offered = useAnswer(() => offeredBooks(mode), [mode, renderFlag]);
  const found = useAnswer(
    async () => (query ? outsideTrash(keysOf(await BookUtil.searchBooksByKeyword(query))) : null),
    [query, renderFlag],
  );
  const shown = found ?? offered ?? [];
  const isAllSelected = selection.size > 0 && selection.size === shown.length;

  return {
    /** Undefined until they have been found. */
    offered,
    shown,
    query,
    selection,
    isAllSelected,
    search: (text: string) => setQuery(text.trim()),
    toggleAll: () => setSelection(new Set(isAllSelected ? [] : shown)),
    toggle: (key: string) =>
      setSelection((current) => {
        const next = new Set(current);
        if (!next.delete(key)) next.add(key);
        return next;
      }),
    /** A search goes through the whole library, and finds books that are not to be cleared. */
    selectedOfOffered() {
      const allowed = new Set(offered);
      return [...selection].filter((key) => allowed.has(key));
    },
  };
}
