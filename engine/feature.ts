import type { Rendition } from "./protocol";
import type { Span } from "./text/blocks";
import type { SectionText } from "./text/sectionText";
import type { PageView } from "./view/pageView";

/**
 * A part of the engine that works on the visible text: notes, search, speech and the like. It adds operations to the
 * page object and is called whenever text is laid out.
 */
export interface Feature {
  operations?: Partial<Rendition>;
  /** Called once for each content frame, to listen on its document. The frame is reused for other chapters. */
  attach?(view: PageView): void;
  /** Called before text is laid out, for what `decorate` needs and takes time. */
  prepare?(text: SectionText, piece: Span): Promise<void>;
  /**
   * Called when text is in the frame but not measured yet, to add marks and the like. `part` is the new text: the
   * whole view or, in scroll mode, an appended piece.
   */
  decorate?(view: PageView, part: Span): void;
  /** The visible page has changed in any way. */
  moved?(view: PageView): void;
  /** The user wants to go forward or back. Returns true if the feature took the step within the page. */
  step?(direction: 1 | -1): boolean;
  /** The user's attention is on this text now, such as the spoken sentence. */
  focusOn?(view: PageView, span: Span): void;
  /** The book is closed: removes timers, and listeners outside the frames. */
  close?(): void;
}
