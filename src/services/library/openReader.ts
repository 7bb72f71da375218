// The reader screen that is open, for the controls that change how it shows the book. A reader hands itself in while it
// is on the screen.

export interface OpenReader {
  route: "/reader" | "/pdf-reader" | "/comic-reader";
  /** Where the reader engine shows the book. */
  engine?: {
    /** Opens the book anew in the same place. */
    render: () => void;
    /** Applies the style settings to the pages. */
    setStyle: () => void;
  };
}

let reader: OpenReader | null = null;

export const openReader = (): OpenReader | null => reader;

export function setOpenReader(opened: OpenReader | null): void {
  reader = opened;
}
