// Comics: archives of pictures, each of which is a page, sorted by name.

import { comicFields, comicInfoOf } from "../../../src/kit/text/comicInfo";
import { comicPagesOf } from "../../../src/kit/text/comicPages";
import { imageSize } from "../../../src/kit/text/pictureHeader";
import { BookError } from "../../host";
import { engineErrorTexts } from "../../protocol";
import { isStrip } from "../../view/pageSize";
import {
  type Book,
  type BookFile,
  type BookMetadata,
  type ContentsItem,
  emptyMetadata,
  type Section,
} from "../book";
import { htmlDocument, parseXml } from "../markup";
import { showablePicture } from "../office/pictures";
import { pageHref, pageItem } from "../pageList";
import { pictureType } from "../pictureType";
import { type ComicArchive, openComicArchive } from "./comicArchive";

const sheet = ".fs,img{position:absolute;inset:0;width:100%;height:100%;object-fit:contain}";
/** The maximum number of pixels that web views decode. */
const mostDots = 250_000_000;
/** A solid archive up to this size is unpacked quickly, even if the wanted file comes last. */
const smallFile = 20_000_000;
/** The time that an import gives a larger one to find its description. */
const patience = 8000;

export async function openComic(file: BookFile): Promise<Book> {
  const archive = await openComicArchive(file);
  const pages = comicPagesOf(archive.entries);
  if (!pages.length) {
    archive.close();
    throw new BookError(engineErrorTexts.noPictures);
  }
  /** Why a page can't be displayed, for the pages that have been tried. */
  const faults = new Map<number, BookError | undefined>();
  const picture = async (index: number) => {
    const page = pages[index];
    const found = await checked(page ? await archive.read(page) : null);
    faults.set(index, found instanceof BookError ? found : undefined);
    if (found instanceof BookError) return null;
    const { width = 0, height = 0 } = imageSize(await headOf(found)) ?? {};
    const section = sections[index];
    // A scan of two pages.
    if (section && width > height) section.spread = "center";
    return found;
  };
  const sections = pages.map(
    (_, index): Section => ({
      href: pageHref(index),
      size: 1,
      // The cover is a right-hand page, without one beside it.
      spread: index === 0 ? "center" : undefined,
      load: async () =>
        htmlDocument(`<style>${sheet}</style><div class="fs"><img src="${index}" alt=""></div>`),
      complete: async () => {
        if (faults.get(index)) throw faults.get(index);
      },
    }),
  );
  const isQuick = !archive.isSolid || file.size < smallFile;
  // Whether the comic consists of strips is judged by the page at which it opens, but never by the first one: that is
  // usually a cover of the normal shape.
  const opened = Math.max(1, Number(file.options?.bookLocation?.chapterDocIndex) || 0);
  const isPaged = file.options && file.options.readerMode !== "scroll";
  const early = isPaged && isQuick ? await picture(opened) : null;
  const size = early && imageSize(await headOf(early));
  return {
    isStrip: Boolean(size && isStrip(size)),
    metadata: file.options ? emptyMetadata : await metadataOf(archive),
    sections,
    contents: contentsOf(pages.map(({ name }) => name)),
    layout: "pre-paginated",
    hasCfi: false,
    pageCount: pages.length,
    cover: () => picture(0),
    resource: async (path) => (Number(path) === opened && early) || picture(Number(path)),
    close: archive.close,
  };
}

async function checked(file: Blob | null): Promise<Blob | BookError> {
  const head = file ? await headOf(file) : new Uint8Array();
  const start = new TextDecoder("latin1").decode(head.subarray(0, 8));
  if (file && /^(II\*\0|MM\0\*)/.test(start)) {
    const drawn = await showablePicture(new Uint8Array(await file.arrayBuffer()));
    return drawn ?? new BookError(engineErrorTexts.pageDamaged);
  }
  const type = pictureType(head);
  // HEIC, which only some systems can show.
  if (file && !type && start.endsWith("ftyp"))
    return (await canShow(file)) ? file : new BookError(engineErrorTexts.pageUnsupported);
  if (!file || !type) return new BookError(engineErrorTexts.pageDamaged);
  const { width = 0, height = 0 } = imageSize(head) ?? {};
  return width * height > mostDots
    ? new BookError(engineErrorTexts.pageTooLarge)
    : file.slice(0, file.size, type);
}

async function canShow(file: Blob): Promise<boolean> {
  const image = new Image();
  image.src = URL.createObjectURL(file);
  const isDecoded = await image.decode().then(
    () => true,
    () => false,
  );
  URL.revokeObjectURL(image.src);
  return isDecoded;
}

const headOf = async (file: Blob) => new Uint8Array(await file.slice(0, 65_536).arrayBuffer());

/** The pages, grouped by folder if there are several. */
function contentsOf(names: string[]): ContentsItem[] {
  const chapters: ContentsItem[] = [];
  let lastFolder: string | undefined;
  for (const [index, name] of names.entries()) {
    const steps = name.split(/[\\/]/).slice(0, -1);
    if (steps.join() !== lastFolder) chapters.push({ ...pageItem(index), label: steps.at(-1) ?? "" });
    lastFolder = steps.join();
    chapters.at(-1)?.subitems.push(pageItem(index));
  }
  return chapters.flatMap((chapter) => (chapter.label && chapters.length > 1 ? chapter : chapter.subitems));
}

async function metadataOf(archive: ComicArchive): Promise<BookMetadata> {
  const entry = comicInfoOf(archive.entries);
  const late = new Promise<null>((resolve) => setTimeout(() => resolve(null), patience));
  const text = entry && (await (await Promise.race([archive.read(entry), late]))?.text());
  if (!text) return emptyMetadata;
  const info = parseXml(text, "application/xml");
  const told = (name: string) => info.querySelector(name)?.textContent?.trim() ?? "";
  return { ...emptyMetadata, ...comicFields(told) };
}
