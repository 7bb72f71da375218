/** What a screen chooses for the pages of books. Its route hands in the reader's way to store and show it. */
export interface PageLook {
  textColor: string;
  backgroundColor: string;
  /** A picture's name; empty for none. */
  backgroundImage?: string;
}

export type ChooseLook = (look: PageLook) => void;
