// Comics: archives of pictures, each of which is a page, sorted by name.

import { comicPagesOf } from "../../../src/kit/text/comicPages";
import { BookError } from "../../host";
import { engineErrorTexts } from "../../protocol";
import { imageSize } from "../../view/imageSize";
import { isStrip } from "../../view/pageSize";
import { type Book, type BookFile, type BookMetadata, type ContentsItem, emptyMetadata } from "../book";
import { htmlDocument, parseXml } from "../markup";
import { pageHref, pageItem } from "../pageList";
import { pictureType } from "../pictureType";
import { type ComicArchive, openComicArchive } from "./comicArchive";

const sheet = ".fs,img{position:absolute;inset:0;width:100%;height:100%;object-fit:contain}";
/** The maximum number of pixels that web views decode. */
const mostDots = 250_000_000;
/** A solid archive up to this size is unpacked quickly, even if the wanted file comes last. */
const smallFile = 20_000_000;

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
    return found instanceof BookError ? null : found;
  };
  const isQuick = !archive.isSolid || file.size < smallFile;
  const isDescribed = !file.options && isQuick;
  // Whether the comic consists of strips is judged by the page at which it opens, but never by the first one: that is
  // usually a cover of the normal shape.
  const opened = Math.max(1, Number(file.options?.bookLocation?.chapterDocIndex) || 0);
  const isPaged = file.options && file.options.readerMode !== "scroll";
  const early = isPaged && isQuick ? await picture(opened) : null;
  const size = early && imageSize(await headOf(early));
  return {
    isStrip: Boolean(size && isStrip(size)),
    metadata: isDescribed ? await metadataOf(archive) : emptyMetadata,
    sections: pages.map((_, index) => ({
      href: pageHref(index),
      size: 1,
      load: async () =>
        htmlDocument(`<style>${sheet}</style><div class="fs"><img src="${index}" alt=""></div>`),
      complete: async () => {
        if (faults.get(index)) throw faults.get(index);
      },
    })),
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
  const type = pictureType(head);
  if (!file || !type) return new BookError(engineErrorTexts.pageDamaged);
  const { width = 0, height = 0 } = imageSize(head) ?? {};
  return width * height > mostDots
    ? new BookError(engineErrorTexts.pageTooLarge)
    : file.slice(0, file.size, type);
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
  const entry = archive.entries.find(({ name, size }) => /(^|\/)comicinfo\.xml$/i.test(name) && size < 1e6);
  const text = entry && (await (await archive.read(entry))?.text());
  if (!text) return emptyMetadata;
  const info = parseXml(text, "application/xml");
  const told = (name: string) => info.querySelector(name)?.textContent?.trim() ?? "";
  const issue = told("Series") && [told("Series"), told("Number")].filter(Boolean).join(" ");
  return {
    ...emptyMetadata,
    title: issue || told("Title"),
    author: told("Writer"),
    description: told("Summary"),
    publisher: told("Publisher"),
    published: told("Year"),
    language: told("LanguageISO"),
    subject: told("Genre"),
  };
}
