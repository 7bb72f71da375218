// How long the texts of a book's record may be. A small file can unpack to a title of millions of letters, and drives and
// backups can hold one: the app would hang whenever the library shows it.

const longest: Record<string, number> = {
  name: 1_000,
  author: 1_000,
  publisher: 1_000,
  published: 1_000,
  modified: 1_000,
  identifier: 1_000,
  language: 1_000,
  isbn: 1_000,
  subject: 10_000,
  rights: 10_000,
  description: 100_000,
};

/** The same record with its texts cut to a sound length. */
export function withShortTexts<Fields extends object>(book: Fields): Fields {
  const short = Object.entries(longest).map(([name, length]) => {
    const value: unknown = Object.hasOwn(book, name) ? Reflect.get(book, name) : undefined;
    return typeof value === "string" && value.length > length ? { [name]: shorten(value, length) } : {};
  });
  return Object.assign({}, book, ...short);
}

/** Leaves no half character at the end. */
export const shorten = (text: string, length: number): string =>
  text.length > length ? `${text.slice(0, length - 1).replace(/[\uD800-\uDBFF]$/, "")}…` : text;
