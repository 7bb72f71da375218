// CHM, the format of Windows help files: a compressed website. Its pages follow the order of its table of contents, and
// those that are not listed there come last.

import { BookError } from "../../host";
import { engineErrorTexts } from "../../protocol";
import type { jobs } from "../../workers/chm";
import { startWorker } from "../../workers/start";
import { type Book, type BookFile, type ContentsItem, emptyMetadata } from "../book";
import { isOutside, resolvePath } from "../links";
import { languageOf } from "../office/codePages";
import { pictureType } from "../pictureType";
import { contentsInPage, contentsInTables, settingCodes, settingsIn, untilZero } from "./contents";
import { decodePage, textPage, webPage, withoutOverlaps } from "./pages";

const isPage = (path: string) => /\.(x?html?|shtml)$/i.test(path);
/**
 * Numbers within names count by value, so "page2.htm" comes before "page10.htm".
 */
const numbered = new Intl.Collator("en", { numeric: true });

/**
 * The order of steps matters: the settings give the language, the language gives the code page,
 * and only then can titles, contents and pages be decoded.
 */
export async function openChm({ bytes }: BookFile): Promise<Book> {
  const worker = startWorker<typeof jobs>("chm", { prepare: (call) => call("open", bytes) });
  const { sizes, language: ofMaker } = await worker.call("list");
  // File names in a CHM are not case-sensitive.
  const paths = new Map([...sizes.keys()].map((path) => [path.toLowerCase(), path]));
  // A failed read gives null like a missing file, so one damaged file does not stop the whole book
  // from opening.
  const read = (path: string) =>
    worker.call("read", paths.get(path.toLowerCase()) ?? "").catch((error) => {
      console.warn("Damaged file", path, error);
      return null;
    });

  const settings = settingsIn((await read("#SYSTEM")) ?? new Uint8Array());
  // The language ID is stored low byte first: the bytes 9 and 4 give 9 + 4 * 256 = 1033. Without
  // this record the result is 0, and the language of the maker's system is used.
  const [low = 0, high = 0] = settings.get(settingCodes.language) ?? [];
  const language = languageOf(low | (high << 8) || ofMaker);

  const decode = (text: Uint8Array) => decodePage(text, language.codePage, languageOf(ofMaker).codePage);
  const setting = (code: number) => decode(untilZero(settings.get(code) ?? new Uint8Array())).trim();

  /** The file and fragment that a link refers to; "" if there is no such file. */
  function locate(base: string, address: string): string {
    // Links may name the help file itself: "ms-its:help.chm::/html/a.htm" becomes "/html/a.htm".
    const inside = address
      .trim()
      .replace(/\\/g, "/")
      .replace(/^(?:ms-its:|mk:@msitstore:|its:)?[^#?]*\.chm::\/?/i, "/");
    if (isOutside(inside)) return "";
    const { path, id } = resolvePath(base, inside);
    const found = paths.get(path.toLowerCase());
    // The result has the spelling of the file list, because `sizes` is case-sensitive. Escaping
    // keeps a "#" in a file name from being read as the start of a fragment: "a#1.htm" becomes
    // "a%231.htm".
    return found === undefined ? "" : found.replace(/[%#?]/g, encodeURIComponent) + (id && `#${id}`);
  }

  // The file named in the settings is tried first, then any other contents page in the list.
  const contentsPath = [setting(settingCodes.contents), ...sizes.keys()].find(
    (path) => /\.hhc$/i.test(path) && paths.has(path.toLowerCase()),
  );
  const contentsPage = contentsPath && (await read(contentsPath));
  const listed = contentsPage ? contentsInPage(decode(contentsPage)) : [];
  // Links are tried relative to the contents page first, then from the root.
  const contents = located(
    listed.length ? listed : await contentsInTables(read, decode),
    (href) => href && (locate(listed.length ? (contentsPath ?? "") : "", href) || locate("", href)),
  );
  const inContents = flat(contents).map(({ href }) => resolvePath("", href).path);
  const first = resolvePath("", locate("", setting(settingCodes.firstPage))).path;
  const others = [...sizes.keys()].filter(isPage).sort(numbered.compare);
  // The contents may list pages with unusual extensions, so this excludes known other types
  // instead of requiring those of `isPage`.
  const isText = (path: string) =>
    sizes.has(path) && !/\.(gif|jpe?g|png|bmp|pdf|zip|exe|docx?|chm|swf)$/i.test(path);
  // A set keeps the first occurrence: contents a, b, a and files a, b, c give a, b, c. The first
  // page leads only if the contents don't list it.
  const pages = [...new Set([inContents.includes(first) ? "" : first, ...inContents, ...others])].filter(
    isText,
  );
  if (!(await firstReadable(pages, read))) throw new BookError(engineErrorTexts.damaged);

  async function load(path: string): Promise<Document> {
    const text = decode((await read(path)) ?? new Uint8Array());
    return /\.txt$/i.test(path) ? textPage(text) : webPage(text, (address) => locate(path, address));
  }

  async function resource(path: string): Promise<Blob | null> {
    const file = await read(path);
    // A blob stores strings as UTF-8, so style sheets change their encoding here.
    if (file && /\.css$/i.test(path)) return new Blob([withoutOverlaps(decode(file))]);
    return file && new Blob([file.slice()], { type: pictureType(file) });
  }

  const cover = [...sizes].find(([path, size]) => /cover[^/]*\.(jpe?g|png|gif)$/i.test(path) && size > 5000);
  return {
    metadata: { ...emptyMetadata, title: setting(settingCodes.title), language: language.tag },
    sections: pages.map((path) => ({ href: path, size: sizes.get(path) ?? 0, load: () => load(path) })),
    contents,
    layout: "reflowable",
    hasCfi: false,
    cover: () => resource(cover?.[0] ?? ""),
    resource,
  };
}

/** An entry without a page of its own gets that of its first child. Entries without any page are left out. */
function located(items: ContentsItem[], locate: (href: string) => string): ContentsItem[] {
  // Children come first, so a page found deep down can serve every entry above it that has none.
  return items.flatMap(({ label, href, subitems }) => {
    const below = located(subitems, locate);
    const target = locate(href) || below[0]?.href;
    return target ? [{ label, href: target, subitems: below }] : [];
  });
}

/**
 * Each entry precedes its children, which gives the reading order of the sections.
 */
function flat(items: ContentsItem[]): ContentsItem[] {
  return items.flatMap((item) => [item, ...flat(item.subitems)]);
}

async function firstReadable(
  pages: string[],
  read: (path: string) => Promise<Uint8Array | null>,
): Promise<string | undefined> {
  // Only null counts as unreadable, so an empty file passes. The limit bounds the wait for a badly
  // damaged book.
  for (const path of pages.slice(0, 50)) if (await read(path)) return path;
  return undefined;
}
