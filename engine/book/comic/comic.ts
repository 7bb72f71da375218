// Comics: an archive of pictures, each a page, in the order of their names.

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
/** More dots than a web view decodes. */
const mostDots = 250_000_000;
/** A solid archive of this size is unpacked in no time, wherever its description lies. */
const smallFile = 20_000_000;

export async function openComic(file: BookFile): Promise<Book> {
  const archive = await openComicArchive(file);
  const pages = comicPagesOf(archive.entries);
  if (!pages.length) {
    archive.close();
    throw new BookError(engineErrorTexts.noPictures);
  }
  /** Why a page can't be shown, once it was tried. */
  const faults = new Map<number, BookError | undefined>();
  const picture = async (index: number) => {
    const page = pages[index];
    const found = await checked(page ? await archive.read(page) : null);
    faults.set(index, found instanceof BookError ? found : undefined);
    return found instanceof BookError ? null : found;
  };
  const isQuick = !archive.isSolid || file.size < smallFile;
  const isDescribed = !file.options && isQuick;
  // A comic of strips shows by the page that it opens at, but not by the first: that is mostly a cover.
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

/** Pages by their folders, where there are several. */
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
