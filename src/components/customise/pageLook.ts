/**
 * Colours and background image for the pages of books. The route passes in the function that stores and applies them.
 */
export interface PageLook {
  textColor: string;
  backgroundColor: string;
  /** The image's name; "" for none. */
  backgroundImage?: string;
}

export type ChooseLook = (look: PageLook) => void;
