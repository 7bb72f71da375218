// The ends of a selection that is drawn by mouse over a page of flowing text. The browser looks for some of them on other
// pages, so they are found again from the pointer.

import type { Span } from "../text/blocks";
import type { PageView } from "../view/pageView";
import { caretAt, offsetAtPoint } from "../view/pointedText";
import type { Point } from "../view/zoom";
import { select, selectedSpan } from "./selected";

interface Drag {
  view: PageView;
  pressed: Point;
  /** Undefined after a page turn, until the mouse moves again. */
  point: Point | undefined;
  /** Where the selection begins, once it has been found. */
  anchor?: number;
  /** What a double or triple click has selected: the browser then goes on by whole words or paragraphs. */
  first?: Span | null;
  isPlain: boolean;
}

export class PointerEnds {
  #drag: Drag | undefined;
  /** Whether the selection began with a double or triple click. It does not end before a press without Shift. */
  #isByWords = false;

  press(view: PageView, { button, detail, shiftKey, x, y }: MouseEvent): void {
    const { anchorNode, anchorOffset = 0 } = view.document.getSelection() ?? {};
    const anchor = shiftKey && anchorNode ? view.units.offsetOf(anchorNode, anchorOffset) : undefined;
    const first = shiftKey ? selectedSpan(view) : undefined;
    const point = { x, y };
    if (detail > 1 || !shiftKey) this.#isByWords = detail > 1;
    this.#drag = button
      ? undefined
      : { view, pressed: point, point, anchor, first, isPlain: !this.#isByWords };
  }

  move({ x, y }: MouseEvent): void {
    const drag = this.#drag;
    if (!drag) return;
    drag.point = { x, y };
    if (!drag.isPlain) drag.first ??= selectedSpan(drag.view);
    // The browser extends the selection after this event, and draws it after the callback.
    else requestAnimationFrame(() => this.mend());
  }

  /** To be called before the text moves under the pointer. */
  letGo(): void {
    if (this.#drag) this.#drag.point = undefined;
  }

  forget(): void {
    this.#drag = undefined;
  }

  mend(): void {
    const drag = this.#drag;
    const chosen = drag?.view.document.getSelection();
    if (!drag?.point || drag.view.isEmpty || !chosen?.anchorNode || !chosen.focusNode) return;
    const { view, pressed, point, first } = drag;
    const anchor = view.units.offsetOf(chosen.anchorNode, chosen.anchorOffset);
    const focus = view.units.offsetOf(chosen.focusNode, chosen.focusOffset);
    if (!drag.isPlain) {
      const named = caretAt(view, point);
      const to = offsetAtPoint(view, point, named);
      const isWithin = !first || (to >= first.start && to <= first.end);
      if (to !== named && !isWithin) select(view, to > first.end ? first.start : first.end, to);
      return;
    }
    const to = offsetAtPoint(view, point, focus);
    drag.anchor ??= offsetAtPoint(view, pressed, caretAt(view, pressed));
    // A link that is dragged selects nothing. But from some points beside the text, the browser never begins to select.
    const isSelecting = !chosen.isCollapsed || focus === to;
    if (isSelecting && (drag.anchor !== anchor || to !== focus)) select(view, drag.anchor, to);
  }
}
