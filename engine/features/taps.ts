// A tap posts the action of the place that was hit, and the app does what it says. Where the next page lies to the left,
// the places are mirrored. A double click of the mouse on text selects the word, so a click there waits for a second one;
// fingers select by holding still, and never wait.

import type { Feature } from "../feature";
import { post } from "../host";
import type { TapAction, TapZones } from "../protocol";
import type { Reader } from "../reader";
import { isText } from "../text/sectionText";
import { doubleTapTime } from "../view/zoom";

/** They outlast the reader: whoever comes back to a book that opens anew taps on it before the app has spoken again. */
let zones: TapZones | undefined;

export function taps(reader: Reader): Feature {
  /** A tap that may become the first half of something else: a word is selected, or a page enlarged. */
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

  /** Takes a point of the window. */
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
    // Turning pages is not held up by the wait for a double tap.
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
      doc.addEventListener("mousedown", (event) => {
        isSelecting = event.detail > 1 && Boolean(waiting?.isOnWord);
        if (event.detail < 2) hasActed = false;
        // The browser selects the word.
        else if (isSelecting) drop();
        // Who clicks on quickly turns pages: no word of the next page is to be selected.
        else if (hasActed) event.preventDefault();
      });
      doc.addEventListener("click", (event) => {
        // Between two words it has taken the blank alone.
        if (isSelecting) return doc.getSelection()?.modify("extend", "forward", "word");
        // Links, pictures, notes and what ends a selection have stopped theirs before.
        const { left, top } = view.frame.getBoundingClientRect();
        const isOnWord = event.pointerType === "mouse" && isOnText(doc, event.clientX, event.clientY);
        tap(left + event.clientX * view.scale, top + event.clientY * view.scale, isOnWord);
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
      // Between two lines it is still the text that is meant.
      const reach = Math.max(right - left, bottom - top) / 4;
      return x >= left - reach && x <= right + reach && y >= top - reach && y <= bottom + reach;
    });
  });
}

/** `across` and `down` are parts of the window's width and height. */
function actionAt(zones: TapZones, across: number, down: number): TapAction {
  const column = Math.floor(across * 3);
  const cell = 1 + column + 3 * Math.floor(down * 3);
  const { layout } = zones;
  const areas = ["A", "B", "C"] as const;
  const area = layout ? areas.find((name) => layout[name].area.includes(cell)) : areas[column];
  return area ? zones[`touchControl${area}`] || (layout?.[area].default ?? "center") : "center";
}
