// The reader that has a book open, or none. Settings use it to show a change in the open book at once. Each reader
// registers here while it is mounted.

export interface CurrentReader {
  route: "/reader" | "/pdf-reader" | "/comic-reader";
  /** Only a book that the reader engine shows has these. */
  engine?: {
    /** Opens the book anew in the same place. */
    render: () => void;
    /** Applies the style settings to the pages. */
    setStyle: () => void;
  };
}

let reader: CurrentReader | null = null;

export const currentReader = (): CurrentReader | null => reader;

export function setCurrentReader(next: CurrentReader | null): void {
  reader = next;
}
