// Selects and sorts the page images in a comic's archive. The app and the reader engine share this code, so that page
// numbers agree.

const picture = /\.(jpe?g|png|gif|svg|webp|bmp|tiff?|jfif|jpe|heic|avif)$/i;

export function comicPagesOf<Entry extends { name: string }>(entries: Entry[]): Entry[] {
  const { compare } = new Intl.Collator("zh-CN", { sensitivity: "base", numeric: true });
  return entries
    .map((entry) => ({ entry, path: entry.name.replaceAll("\\", "/") }))
    .filter(({ path }) => picture.test(path) && !path.includes("__MACOSX") && !/(^|\/)\.[^/]*$/.test(path))
    .sort((one, other) => compare(one.path, other.path))
    .map(({ entry }) => entry);
}
