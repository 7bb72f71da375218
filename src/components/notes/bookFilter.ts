// The filter of notes by book: loads the books' names, and lets the user choose one.

import { useMemo } from "react";
import { i18n } from "@/locales/i18n";
import { BookUtil } from "@/services/library/bookUtil";
import { ConfigUtil, type NoteRow, type NoteType } from "@/services/records/configUtil";
import { useBookStore } from "@/stores/bookStore";
import { useAsyncValue } from "../base/useAsyncValue";
import { openListSheet } from "../sheets/sheetRequests";

/** Names by book key. Deleted books are missing. */
export type BookNames = Readonly<Record<string, string>>;

const bookKeysOf = (notes: readonly NoteRow[]) => [...new Set(notes.map(({ bookKey }) => bookKey))];

export function useBookNames(notes: readonly NoteRow[]): BookNames | undefined {
  const library = useBookStore((state) => state.books);
  const keys = useMemo(() => bookKeysOf(notes), [notes]);
  return useAsyncValue(() => BookUtil.getBookNamesMapByKeys(keys), [keys, library]);
}

/**
 * Lets the user choose among the books that have notes of this type, the one with the newest note first. Resolves to
 * the book's key, "" for all books, or `current` if the sheet was closed.
 */
export async function chooseBook(
  kind: NoteType,
  current: string,
  request: { title: string; target: string; height: number },
): Promise<string> {
  const keys = bookKeysOf(await ConfigUtil.getNotesByBookKeyAndType("", kind));
  const names = await BookUtil.getBookNamesMapByKeys(keys);
  const books = keys.map((key) => ({
    label: names[key] ?? i18n.t("Unknown book"),
    value: key,
    isOwnName: true as const,
  }));
  const list = [{ label: "Filter by book" as const, value: "" }, ...books];
  return (await openListSheet({ ...request, list, defaultValue: current }))?.value ?? current;
}
