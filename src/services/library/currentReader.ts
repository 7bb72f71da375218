// The reader screen that has a book open, or null. Each reader registers here while it is mounted, so that changed
// settings can be applied to the open book at once.

export interface CurrentReader {
  route: "/reader" | "/pdf-reader" | "/comic-reader";
  /** Opens the book again with the current settings, as soon as no other screen covers it. Only for the PDF view. */
  reopen?: () => void;
  /** Only for books that the reader engine shows. */
  engine?: {
    /** Reloads the book at the same position. */
    render: () => void;
    /** Applies the style settings to the open pages. */
    setStyle: () => void;
  };
}

let reader: CurrentReader | null = null;

export const currentReader = (): CurrentReader | null => reader;

export function setCurrentReader(next: CurrentReader | null): void {
  reader = next;
}
