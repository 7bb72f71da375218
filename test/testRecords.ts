// Records for tests and measurements. A test names the fields that matter to it.

import { Book, Bookmark, Note, type PluginRecord } from "../src/kit/records/records";

/**
 * The given fields are written onto a real Book instance, so it keeps its prototype; a field
 * passed as undefined still replaces its default.
 */
export const testBook = (fields: Partial<Book>): Book =>
  Object.assign(new Book("", "", "", "", "", "", "EPUB", "", 0, 0, "", ""), fields);

/**
 * The array is created anew on each call, so notes never share the default one.
 */
export const testNote = (fields: Partial<Note>): Note =>
  Object.assign(new Note("", "", 0, "", "{}", "{}", "", "0", "", []), fields);

export const testBookmark = (fields: Partial<Bookmark>): Bookmark =>
  Object.assign(new Bookmark("", "{}", "", "0", ""), fields);

/**
 * The spread comes last so that given fields win over these defaults.
 */
export const testPlugin = (fields: Partial<PluginRecord>): PluginRecord => ({
  key: "",
  type: "translation",
  displayName: "",
  icon: "",
  version: "",
  config: {},
  scriptSHA256: "",
  script: "",
  ...fields,
});
