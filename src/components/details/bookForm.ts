// The editable fields of a book.

import { keepingPassword } from "@/kit/library/bookKind";
import type { Book } from "@/kit/records/records";
import { formatDateToDay } from "@/kit/util/formatting";

/** In the order of the form. A placeholder is given where it says more than the title. */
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

/** The form's values. `pendingCover` is the URL or data URL of a cover that has not been saved yet. */
export type BookForm = Pick<Book, BookField> & { pendingCover: string };

/** Metadata from a search. */
export type FoundMetadata = { [Field in BookField | "publishedDate" | "cover"]?: string | null };

export const bookFormOf = (book: Book): BookForm =>
  applyMetadata({ ...book, pendingCover: "" }, { ...book, cover: "" });

/** Copies the result's fields to the form. A field that is present but empty clears the form's value. */
export function applyMetadata(form: BookForm, result: FoundMetadata): BookForm {
  const found = { ...result, published: result.published || (result.publishedDate ?? result.published) };
  const next = { ...form, pendingCover: result.cover || form.pendingCover };
  for (const [field] of bookFields) {
    const value = found[field];
    if (typeof value !== "string") continue;
    next[field] = field === "published" || field === "modified" ? formatDateToDay(value) : value;
  }
  return { ...next, description: keepingPassword(next.description, form.description ?? "") };
}

/**
 * The book with what was changed in the form since that was opened with `shown`; undefined when nothing was. Another
 * device may have edited the other fields meanwhile.
 */
export function editedBook(book: Book, shown: Book, form: BookForm): Book | undefined {
  const [current, opened] = [bookFormOf(book), bookFormOf(shown)];
  const edited = { ...book };
  let isEdited = false;
  for (const [field] of bookFields) {
    const isChanged = form[field].trim() !== opened[field].trim();
    edited[field] = (isChanged ? form : current)[field].trim();
    isEdited ||= isChanged;
  }
  return isEdited ? edited : undefined;
}
