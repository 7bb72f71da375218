// One comic on the screen: which page is being read, and how it changes by a swipe, a key or a jump from a panel.

import { createRef } from "react";
import { createStore } from "zustand";
import type { Book } from "@/kit/records/records";
import { type PagePart, readPagePart, writePagePart } from "@/kit/text/pagePart";
import { useReaderStore } from "@/stores/readerStore";
import type { PagerHandle } from "../ImagePager";
import { followJumps, recordPage, startPlace } from "../paged/pagePlace";
import { type ChapterRow, flattenChapters } from "../panels/contents/chapters";
import { buildTOC, ComicFile } from "./comicFile";

export class ComicReading {
  readonly file: ComicFile;
  readonly pager = createRef<PagerHandle>();
  startPart: PagePart | undefined;
  readonly screen = createStore(() => ({ isLoaded: false, index: 0 }));
  #chapters: ChapterRow[] = [];
  #isClosed = false;
  #stopJumps = () => {};

  constructor(private readonly book: Book) {
    this.file = new ComicFile(book);
  }

  get index(): number {
    return this.screen.getState().index;
  }

  async open(): Promise<void> {
    await this.file.list();
    if (this.#isClosed) return;
    const contents = buildTOC(this.file.pages);
    this.#chapters = flattenChapters(contents);
    useReaderStore.setState({ currentChapterList: contents, webviewRef: null });
    const start = startPlace(this.book.key);
    this.startPart = readPagePart(start.pagePart);
    await this.#setPage(this.#within(start.index), start.pagePart);
    if (this.#isClosed) return;
    this.#stopJumps = followJumps((index, target) => {
      if (target || index !== this.index) void this.#jump(this.#within(index), target?.pagePart);
    });
    this.screen.setState({ isLoaded: true });
  }

  /** The reader has swiped there. */
  handleImageIndexChange(index: number): void {
    if (index !== this.index) void this.#setPage(index);
  }

  /** The reader has scrolled or zoomed the page. */
  handlePartChange(part: PagePart | undefined): void {
    if (!this.#isClosed) this.#record(part ? writePagePart(part) : "");
  }

  flipPage(offset: number): void {
    const target = this.#within(this.index + offset);
    if (target === this.index || !this.screen.getState().isLoaded) return;
    void this.#setPage(target);
    this.pager.current?.show(target, offset === -1 ? "end" : undefined);
  }

  /** One screen of a strip, or a page. */
  step(direction: 1 | -1): void {
    if (!this.pager.current?.scroll(direction)) this.flipPage(direction);
  }

  async #jump(index: number, pagePart = ""): Promise<void> {
    await this.#setPage(index, pagePart);
    if (index === this.index) this.pager.current?.show(index, readPagePart(pagePart));
  }

  #within(index: number): number {
    return Math.max(0, Math.min(index, this.file.pages.length - 1));
  }

  /** Ends when the pages around are there. */
  #setPage(index: number, pagePart = ""): Promise<void> {
    if (this.#isClosed) return Promise.resolve();
    // First, so that the store's change is not taken for a jump.
    this.screen.setState({ index });
    this.#record(pagePart);
    return this.file.ensureWindow(index);
  }

  #record(pagePart: string): void {
    // A page outside every folder belongs to no chapter.
    const chapter = this.#chapters.findLast((row) => row.index === this.index);
    recordPage(this.book.key, this.index, this.file.pages.length, chapter, pagePart);
  }

  close(): Promise<void> {
    this.#isClosed = true;
    this.#stopJumps();
    return this.file.close();
  }
}
