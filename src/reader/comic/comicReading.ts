// One comic on the screen: which page is being read, and how it changes by a swipe, a key or a jump from a panel.

import { createRef } from "react";
import { createStore } from "zustand";
import type { Book } from "@/kit/records/records";
import { useReaderStore } from "@/stores/readerStore";
import type { PagerHandle } from "../ImagePager";
import { followJumps, recordPage, startPage } from "../paged/pagePlace";
import { type ChapterRow, flattenChapters } from "../panels/contents/chapters";
import { buildTOC, ComicFile } from "./comicFile";

export class ComicReading {
  readonly file: ComicFile;
  readonly pager = createRef<PagerHandle>();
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
    await this.#setPage(this.#within(startPage(this.book.key)));
    if (this.#isClosed) return;
    this.#stopJumps = followJumps((index) => index !== this.index && void this.#jump(this.#within(index)));
    this.screen.setState({ isLoaded: true });
  }

  /** The reader has swiped there. */
  handleImageIndexChange(index: number): void {
    if (index !== this.index) void this.#setPage(index);
  }

  flipPage(offset: number): void {
    const target = this.#within(this.index + offset);
    if (target === this.index || !this.screen.getState().isLoaded) return;
    void this.#setPage(target);
    this.pager.current?.show(target, offset === -1);
  }

  /** One screen of a strip, or a page. */
  step(direction: 1 | -1): void {
    if (!this.pager.current?.scroll(direction)) this.flipPage(direction);
  }

  async #jump(index: number): Promise<void> {
    await this.#setPage(index);
    if (index === this.index) this.pager.current?.show(index);
  }

  #within(index: number): number {
    return Math.max(0, Math.min(index, this.file.pages.length - 1));
  }

  /** Ends when the pages around are there. */
  #setPage(index: number): Promise<void> {
    if (this.#isClosed) return Promise.resolve();
    // First, so that the store's change is not taken for a jump.
    this.screen.setState({ index });
    // A page outside every folder belongs to no chapter.
    const chapter = this.#chapters.findLast((row) => row.index === index);
    recordPage(this.book.key, index, this.file.pages.length, chapter);
    return this.file.ensureWindow(index);
  }

  close(): Promise<void> {
    this.#isClosed = true;
    this.#stopJumps();
    return this.file.close();
  }
}
