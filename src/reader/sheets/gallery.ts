// Loads the pictures of a book chapter by chapter, as the user swipes through them.

import { createStore } from "zustand";

export interface GalleryBook {
  chapterCount: number;
  imagesOf: (chapter: number) => Promise<readonly string[]>;
  /** Turns the book to the chapter of the current picture. */
  goTo: (chapter: number) => void;
}

interface Shown {
  images: readonly { source: string; chapter: number }[];
  /**
   * The index of the first picture. It decreases when pictures are added before it, so that all others keep their
   * index.
   */
  first: number;
  /** The index of the current picture. */
  index: number;
}

export class Gallery {
  readonly shown = createStore<Shown>(() => ({ images: [], first: 0, index: 0 }));
  /** The range of chapters that have been searched. */
  #first: number;
  #last: number;
  #isLoading = false;

  constructor(
    private readonly book: GalleryBook,
    private chapter: number,
  ) {
    this.#first = chapter;
    this.#last = chapter;
  }

  /** Starts at the picture that was tapped. */
  async open(tapped: string): Promise<void> {
    const { chapter } = this;
    const found = await this.book.imagesOf(chapter);
    const sources = found.length > 0 ? found : [tapped];
    const index = Math.max(0, sources.indexOf(tapped));
    this.shown.setState({ images: sources.map((source) => ({ source, chapter })), index });
    await this.#grow();
  }

  /** The user has swiped to another picture. */
  async turnTo(index: number): Promise<void> {
    const { images, first } = this.shown.getState();
    const image = images[index - first];
    if (!image) return;
    this.shown.setState({ index });
    if (image.chapter !== this.chapter) this.book.goTo(image.chapter);
    this.chapter = image.chapter;
    await this.#grow();
  }

  /** Loads chapters until there is a picture on both sides of the current one, or no chapter is left. */
  async #grow(): Promise<void> {
    if (this.#isLoading) return;
    this.#isLoading = true;
    for (let chapter = this.#wanted(); chapter !== null; chapter = this.#wanted()) {
      const isBefore = chapter < this.#first;
      if (isBefore) this.#first = chapter;
      else this.#last = chapter;
      const found = (await this.book.imagesOf(chapter)).map((source) => ({ source, chapter }));
      this.shown.setState(({ images, first }) =>
        isBefore
          ? { images: [...found, ...images], first: first - found.length }
          : { images: [...images, ...found] },
      );
    }
    this.#isLoading = false;
  }

  #wanted(): number | null {
    const { images, first, index } = this.shown.getState();
    if (index - first >= images.length - 2 && this.#last + 1 < this.book.chapterCount) return this.#last + 1;
    return index === first && this.#first > 0 ? this.#first - 1 : null;
  }
}
