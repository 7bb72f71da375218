// Which files of a comic's archive are its pages, and in which order. The app and the engine follow the same rule.

const picture = /\.(jpe?g|png|gif|svg|webp|bmp|tiff?|jfif|jpe|heic)$/i;

export function comicPagesOf<Entry extends { name: string }>(entries: Entry[]): Entry[] {
  const { compare } = new Intl.Collator("zh-CN", { sensitivity: "base", numeric: true });
  return entries
    .map((entry) => ({ entry, path: entry.name.replaceAll("\\", "/") }))
    .filter(({ path }) => picture.test(path) && !path.includes("__MACOSX") && !/(^|\/)\.[^/]*$/.test(path))
    .sort((one, other) => compare(one.path, other.path))
    .map(({ entry }) => entry);
}
