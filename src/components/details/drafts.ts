// Keeps the edit form's values while the user signs in (see `loginVisit.ts`), so that the form reopens unchanged.

import type { Book } from "@/kit/records/records";
import { useManagerStore } from "@/stores/managerStore";
import type { BookForm } from "./bookForm";

let draft: { key: string; form: BookForm } | null = null;

export const hasDraft = (key: string): boolean => draft?.key === key;

export function reopenDraft(book: Book, form: BookForm): void {
  draft = { key: book.key, form };
  useManagerStore.setState({ currentBook: book, currentSheet: "bookDetailSheet" });
}

/** Returns the draft for this book, and deletes it. */
export function takeDraft(key: string): BookForm | undefined {
  const form = draft?.key === key ? draft.form : undefined;
  draft = null;
  return form;
}
