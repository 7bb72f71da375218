// The fields of a book that people can edit.

import { keepingPassword } from "@/kit/library/bookKind";
import type { Book } from "@/kit/records/records";
import { formatDateToDay } from "@/kit/util/formatting";

/** With their titles, and the placeholders that say more than these, in the order of the form. */
export const bookFields = [
  ["name", "Book name", "Please enter book name"],
  ["author", "Author", "Please enter author name"],
  ["publisher", "Publisher", "Please enter publisher name"],
  ["published", "Published date"],
  ["modified", "Modified date"],
  ["identifier", "Identifier"],
  ["language", "Language"],
  ["subject", "Subject"],
  ["rights", "Rights"],
  ["isbn", "ISBN"],
  ["layout", "Layout"],
  ["description", "Description", "Please enter book description"],
] as const;

type BookField = (typeof bookFields)[number][0];

/** A book as it is being edited. `pendingCover` is the web or data address of a picture that is not stored yet. */
export type BookForm = Pick<Book, BookField> & { pendingCover: string };

/** What a catalogue knows of a book. */
export type BookMetadata = { [Field in BookField | "publishedDate" | "cover"]?: string | null };

export const formOf = (book: Book): BookForm =>
  applyMetadata({ ...book, pendingCover: "" }, { ...book, cover: "" });

/** What the result carries replaces the form's value, also when it is empty. */
export function applyMetadata(form: BookForm, result: BookMetadata): BookForm {
  const found = { ...result, published: result.published || (result.publishedDate ?? result.published) };
  const next = { ...form, pendingCover: result.cover || form.pendingCover };
  for (const [field] of bookFields) {
    const value = found[field];
    if (typeof value !== "string") continue;
    next[field] = field === "published" || field === "modified" ? formatDateToDay(value) : value;
  }
  return { ...next, description: keepingPassword(next.description, form.description ?? "") };
}

export function editedBook(book: Book, form: BookForm): Book {
  const edited = { ...book };
  for (const [field] of bookFields) edited[field] = form[field].trim();
  return edited;
}
