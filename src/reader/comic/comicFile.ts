// The pages of a CBZ file. Only those around the one being read are taken out of it, into a folder of the cache that
// goes when the comic is closed.

import { type ChapterItem, engineErrorTexts } from "@engine/protocol";
import { createStore } from "zustand";
import { archives } from "@/device/storage/archives";
import { cacheDirectory, files } from "@/device/storage/files";
import type { Book } from "@/kit/records/records";
import { comicPagesOf } from "@/kit/text/comicPages";
import { lightPage } from "@/kit/text/pictureHeader";
import { createQueue } from "@/kit/util/serialQueue";
import { makeLightCopy } from "@/services/display/lightPicture";
import { bookPath } from "@/services/library/libraryFolders";
import { jpegOfTiff } from "@/services/localServer/jpegOfTiff";
import { pageChapter } from "../paged/pagePlace";

export interface ComicPage {
  /** Its path inside the archive. */
  entry: string;
  /** Where it is once it has been taken out. */
  path: string;
}

/** Of a page: `version` counts how often it was taken out or drawn anew. */
export type PageState = { version: number; hasFailed: boolean; isBeingDrawn?: boolean };

const RADIUS = 3;

// For all comics: a reader that is left still works in the folder that the next one may be about to fill.
const inTurn = createQueue();
const open = new Set<ComicFile>();

export class ComicFile {
  readonly states = createStore<Readonly<Record<number, PageState>>>(() => ({}));
  pages: readonly ComicPage[] = [];
  readonly #folder: string;
  readonly #extracted = new Set<number>();
  readonly #drawn = new Set<number>();

  constructor(private readonly book: Book) {
    this.#folder = files.join(cacheDirectory, "temp", book.key);
    open.add(this);
  }

  async list(): Promise<void> {
    this.pages = comicPagesOf(await archives.list(bookPath(this.book))).flatMap(({ name }) => {
      const steps = name.split(/[/\\]/).filter((step) => step !== "" && step !== ".");
      if (steps.includes("..") || name.includes("\0")) return [];
      const path = files.join(this.#folder, ...steps);
      return [{ entry: name, path: isTiff(name) ? `${path}.jpg` : path }];
    });
    if (this.pages.length === 0) throw new Error(engineErrorTexts.noPictures);
  }

  /** Ends when every page around this one is in the folder or has failed; those are tried again the next time. */
  ensureWindow(index: number): Promise<void> {
    const around = [...this.pages.entries()].slice(Math.max(0, index - RADIUS), index + RADIUS + 1);
    return inTurn(async () => {
      if (!open.has(this)) return;
      const there = await Promise.all(around.map(([at, { path }]) => this.#isThere(at, path)));
      const missing = around.filter((_, i) => !there[i]);
      if (missing.length === 0) return;
      const wanted = missing.map(([, { entry, path }]) => ({ name: entry, to: path }));
      const written = await archives.extractAll(bookPath(this.book), wanted).catch((error): string[] => {
        console.error("Pages of the comic could not be extracted", error);
        return [];
      });
      for (const [at, { entry, path }] of missing) {
        const isWritten = written.includes(entry) && (!isTiff(entry) || (await convertTiff(path)));
        const hasFailed = !isWritten;
        if (hasFailed) this.#extracted.delete(at);
        else this.#extracted.add(at);
        this.#drawn.delete(at);
        const version = (this.states.getState()[at]?.version ?? 0) + (hasFailed ? 0 : 1);
        this.states.setState({ [at]: { version, hasFailed } });
      }
    });
  }

  async #isThere(index: number, path: string): Promise<boolean> {
    return this.#extracted.has(index) && Boolean((await files.info(path).catch(() => null))?.exists);
  }

  /** Replaces a page that the window cannot show, or not without standing still, by a drawing of it. */
  async drawAnew(index: number): Promise<void> {
    const page = this.pages[index];
    const { version = 0 } = this.states.getState()[index] ?? {};
    if (!page) return;
    const isSecond = this.#drawn.has(index);
    this.#drawn.add(index);
    this.states.setState({ [index]: { version, hasFailed: isSecond, isBeingDrawn: !isSecond } });
    if (isSecond) return;
    const drawing = `${page.path}.jpg`;
    try {
      await makeLightCopy(page.path, drawing, lightPage);
      page.path = drawing;
      this.states.setState({ [index]: { version: version + 1, hasFailed: false } });
    } catch (error) {
      console.warn("A page of the comic cannot be shown", error);
      this.states.setState({ [index]: { version, hasFailed: true } });
    }
    // The comic may have been closed meanwhile, and its folder removed.
    if (!open.has(this)) await this.close();
  }

  close(): Promise<void> {
    open.delete(this);
    return inTurn(async () => {
      if ([...open].some(({ book }) => book.key === this.book.key)) return;
      await files
        .remove(this.#folder)
        .catch((error) => console.error("The comic's pages stay in the cache", error));
    });
  }
}

const isTiff = (name: string) => /\.tiff?$/i.test(name);

/** Few systems can show a TIFF file, so it becomes a JPEG file in the same place. Answers whether that worked. */
async function convertTiff(path: string): Promise<boolean> {
  try {
    await files.write(path, await jpegOfTiff(await files.readBytes(path)));
    return true;
  } catch (error) {
    console.error("A TIFF page of the comic can't be read", error);
    return false;
  }
}

/** The top folders with their pages where there are several, else the pages. */
export function buildTOC(pages: readonly ComicPage[]): ChapterItem[] {
  const folders = new Map<string, ChapterItem>();
  for (const [index, { entry }] of pages.entries()) {
    if (!entry.includes("/")) continue;
    const label = entry.slice(0, entry.indexOf("/"));
    const folder = folders.get(label) ?? { label, index, href: `dir:${label}`, subitems: [] };
    folder.subitems.push(pageChapter(index));
    folders.set(label, folder);
  }
  return folders.size > 1 ? [...folders.values()] : pages.map((_, index) => pageChapter(index));
}
