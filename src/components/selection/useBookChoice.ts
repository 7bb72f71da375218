// The state of the sheet for selecting books: the offered books, the visible ones (after a search), and the selected
// ones.

import { useState } from "react";
import { outsideTrash } from "@/kit/library/trash";
import { i18n } from "@/locales/i18n";
import { BookUtil } from "@/services/library/bookUtil";
import { getDuplicateBooks, getInvalidBooks } from "@/services/library/leftovers";
import { DatabaseService } from "@/services/records/databaseService";
import { toast } from "@/services/toast";
import { type SelectBookMode, useManagerStore } from "@/stores/managerStore";
import { useAsyncValue } from "../base/useAsyncValue";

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
  /** In the order in which they were selected. */
  const [selection, setSelection] = useState<ReadonlySet<string>>(new Set());
  const renderFlag = useManagerStore((state) => state.renderFlag);
  const offered = useAsyncValue(() => offeredBooks(mode), [mode, renderFlag]);
  const found = useAsyncValue(
    async () => (query ? outsideTrash(keysOf(await BookUtil.searchBooksByKeyword(query))) : null),
    [query, renderFlag],
  );
  const allowed = new Set(offered);
  // The search returns books of the whole library.
  const shown = found ? found.filter((key) => allowed.has(key)) : (offered ?? []);
  const isAllSelected = shown.length > 0 && shown.every((key) => selection.has(key));

  return {
    /** Undefined while they are being determined. */
    offered,
    shown,
    query,
    isAllSelected,
    search: (text: string) => setQuery(text.trim()),
    isTicked: (key: string) => selection.has(key),
    /** Selects or deselects all visible books. Others keep their state. */
    toggleAll: () => setSelection((current) => new Set(toggledAll(current, shown))),
    toggle: (key: string) =>
      setSelection((current) => {
        const next = new Set(current);
        if (!next.delete(key)) next.add(key);
        return next;
      }),
    /** The selected books, without those that were deleted meanwhile. */
    chosen: [...selection].filter((key) => allowed.has(key)),
  };
}

export function toggledAll(ticked: ReadonlySet<string>, shown: readonly string[]): readonly string[] {
  const inSight = new Set(shown);
  const hidden = [...ticked].filter((key) => !inSight.has(key));
  return shown.every((key) => ticked.has(key)) ? hidden : [...ticked, ...shown];
}
