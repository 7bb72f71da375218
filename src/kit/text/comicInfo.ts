// What a comic says of itself in its ComicInfo.xml. The app and the reader engine share this code, so that a comic has the
// same name whatever kind of archive it is in.

const largest = 1_000_000;

/** The file that describes the whole comic: archives made of several issues have one in each folder, too. */
export function comicInfoOf<Entry extends { name: string; size: number }>(
  entries: readonly Entry[],
): Entry | undefined {
  const depth = ({ name }: Entry) => name.split(/[\\/]/).length;
  return entries
    .filter(({ name, size }) => /(^|[\\/])comicinfo\.xml$/i.test(name) && size < largest)
    .sort((one, other) => depth(one) - depth(other))[0];
}

/** Fields of a book by what the file tells; `told` returns an element's text. */
export function comicFields(told: (name: string) => string) {
  const issue = told("Series") && [told("Series"), told("Number")].filter(Boolean).join(" ");
  return {
    title: issue || told("Title"),
    author: told("Writer"),
    description: told("Summary"),
    publisher: told("Publisher"),
    published: told("Year"),
    language: told("LanguageISO"),
    subject: told("Genre"),
  };
}
