import type { Rendition } from "./protocol";
import type { Span } from "./text/blocks";
import type { SectionText } from "./text/sectionText";
import type { PageView } from "./view/pageView";

/**
 * A part of the reader that works on the shown text: notes, search, speech and the like. It brings
 * its operations to the page object and is asked for its drawings whenever text is laid out anew.
 */
export interface Feature {
  operations?: Partial<Rendition>;
  /** Once a content frame: listeners on its document, which stays while chapters come and go. */
  attach?(view: PageView): void;
  /** Text is about to be laid out: work for `dress` that takes its time. */
  prepare?(text: SectionText, piece: Span): Promise<void>;
  /**
   * Text was put into the frame and is not yet measured: draw into it here. `part` is what is new: a
   * page turned or a chapter opened brings a whole view, scrolling on adds to one that stands.
   */
  dress?(view: PageView, part: Span): void;
  /** The page on show has changed in any way. */
  moved?(view: PageView): void;
  /** The reader wants to go on or back: true when there was more to see on this page. */
  step?(direction: 1 | -1): boolean;
  /** Something on the page is what the reader follows now, such as the spoken sentence. */
  attend?(view: PageView, span: Span): void;
  /** The book is closed: timers, listeners outside the frames. */
  close?(): void;
}
