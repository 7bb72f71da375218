// A tap posts the action of the tapped zone, and the app carries it out. If the next page lies to the left, the zones
// are mirrored. A double click selects a word, so a click on text waits for a second one. Touches never wait, since a
// long press selects text there.

import type { Feature } from "../feature";
import { post } from "../host";
import type { TapAction, TapZones } from "../protocol";
import type { Reader } from "../reader";
import { isText } from "../text/sectionText";
import { doubleTapTime } from "../view/zoom";

/** Kept across books: if the book has just been reopened, the user may tap before the app has sent the zones again. */
let zones: TapZones | undefined;

export function taps(reader: Reader): Feature {
  /** A tap that may become the first half of a double tap, which selects a word or zooms. */
  let waiting: { timer: ReturnType<typeof setTimeout>; act: () => void; isOnWord: boolean } | undefined;
  let hasActed = false;

  const drop = () => {
    clearTimeout(waiting?.timer);
    waiting = undefined;
  };
  const finish = () => {
    const act = waiting?.act;
    drop();
    act?.();
  };

  /** Takes coordinates in the window. */
  const tap = (x: number, y: number, isOnWord = false) => {
    if (!zones) return;
    const across = Math.min(Math.max(x / window.innerWidth, 0), 0.999);
    const down = Math.min(Math.max(y / window.innerHeight, 0), 0.999);
    const event = actionAt(zones, reader.isReversed ? 0.999 - across : across, down);
    const { zoom } = reader;
    if (zoom && waiting && !waiting.isOnWord) {
      drop();
      return zoom.toggle({ x, y });
    }
    finish();
    const act = () => {
      hasActed = true;
      post({ event });
    };
    // Taps that turn pages don't wait for a double tap.
    const mayEnlarge = zoom && (event === "center" || zoom.isZoomed);
    if (!isOnWord && !mayEnlarge) return act();
    waiting = { act, isOnWord, timer: setTimeout(finish, doubleTapTime) };
  };
  const hitMargin = (event: MouseEvent) => tap(event.clientX, event.clientY);
  document.addEventListener("click", hitMargin);

  return {
    attach: (view) => {
      const doc = view.document;
      let isSelecting = false;
      let isDragged = false;
      // The browser selects nothing from a link or picture on, and calls the end of such a drag a click.
      doc.addEventListener("dragstart", () => {
        isDragged = true;
      });
      doc.addEventListener("mousedown", (event) => {
        isDragged = false;
        isSelecting = event.detail > 1 && Boolean(waiting?.isOnWord);
        if (event.detail < 2) hasActed = false;
        // The browser selects the word by itself.
        else if (isSelecting) drop();
        // Rapid clicks turn several pages and must not select a word on the next one.
        else if (hasActed) event.preventDefault();
      });
      doc.addEventListener("click", (event) => {
        // A double click on the space between two words selects only the space.
        if (isSelecting) return doc.getSelection()?.modify("extend", "forward", "word");
        if (isDragged) return;
        // Clicks on links, pictures and notes, and those that end a selection, have been stopped before.
        const isOnWord = event.pointerType === "mouse" && isOnText(doc, event.clientX, event.clientY);
        const { x, y } = view.inWindow(event);
        tap(x, y, isOnWord);
      });
    },
    close: () => document.removeEventListener("click", hitMargin),
    operations: {
      addTouchEvent: (flag, chosen) => {
        zones = flag === "yes" ? chosen : undefined;
      },
    },
  };
}

function isOnText(doc: Document, x: number, y: number): boolean {
  const caret = doc.caretRangeFromPoint(x, y);
  const node = caret?.startContainer;
  if (!caret || !node || !isText(node)) return false;
  return [caret.startOffset - 1, caret.startOffset].some((at) => {
    if (at < 0 || at >= node.length) return false;
    caret.setStart(node, at);
    caret.setEnd(node, at + 1);
    return [...caret.getClientRects()].some(({ left, right, top, bottom }) => {
      // A click between two lines still counts as one on the text.
      const reach = Math.max(right - left, bottom - top) / 4;
      return x >= left - reach && x <= right + reach && y >= top - reach && y <= bottom + reach;
    });
  });
}

/** `across` and `down` are fractions of the window's width and height. */
function actionAt(zones: TapZones, across: number, down: number): TapAction {
  const column = Math.floor(across * 3);
  const cell = 1 + column + 3 * Math.floor(down * 3);
  const { layout } = zones;
  const areas = ["A", "B", "C"] as const;
  const area = layout ? areas.find((name) => layout[name].area.includes(cell)) : areas[column];
  return area ? zones[`touchControl${area}`] || (layout?.[area].default ?? "center") : "center";
}
