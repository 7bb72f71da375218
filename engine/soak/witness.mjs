// Records which text has been visible. It measures every character in the browser and never
// relies on the engine's page counts.

import { isText, PICTURE } from "../text/sectionText";

const [unseen, seen, hidden] = [0, 1, 2];
const blank = /[\s\p{Cf}\p{Cc}\p{M}]/u;
/** Glyphs extend slightly beyond their lines and columns. */
const tolerance = 2;

export class Witness {
  /** For each document, whether each character has been visible. */
  #fates = new Map();
  /** Trees whose hidden parts have been recorded. */
  #noted = new WeakSet();

  constructor(reader) {
    this.reader = reader;
  }

  knows(section) {
    return this.#fates.has(section);
  }

  #fatesOf({ text }) {
    if (!this.knows(text.index)) this.#fates.set(text.index, new Uint8Array(text.length));
    return this.#fates.get(text.index);
  }

  /** Records what is visible now. Returns false if none of it is new. */
  async look() {
    const views = new Set([...this.reader.views, ...(this.reader.strip?.views ?? [])]);
    let isSomething = false;
    for (const view of views) {
      if (view.isEmpty || getComputedStyle(view.frame).visibility !== "visible") continue;
      // Waits for the pictures, since the user sees the page with them.
      const loading = [...view.document.images].filter((picture) => !picture.complete);
      await Promise.all(loading.map((picture) => picture.decode().catch(() => undefined)));
      this.noteHidden(view);
      if (this.#lookAt(view)) isSomething = true;
    }
    return isSomething;
  }

  /** Whether the current page should contain text. A fixed page may be blank, and so may the end of a book. */
  isAmidText() {
    const { view } = this.reader;
    return view.geometry.mode !== "page" && !view.isScrolled && this.#fatesOf(view).includes(seen);
  }

  noteHidden(view) {
    if (!view || this.#noted.has(view.units)) return;
    this.#noted.add(view.units);
    const fates = this.#fatesOf(view);
    const known = new Map();
    for (const [i, unit] of view.units.units.entries()) {
      const start = view.units.starts[i];
      const end = start + (isText(unit) ? unit.length : 1);
      if (isText(unit) && !unit.data.trim()) fates.fill(seen, start, end);
      else if (fates[start] === unseen && isHidden(view, unit, known)) fates.fill(hidden, start, end);
    }
  }

  #lookAt(view) {
    const fates = this.#fatesOf(view);
    const screen = screenOf(view);
    const range = view.document.createRange();
    const { units, starts } = view.units;
    let isSomething = false;
    for (const [i, unit] of units.entries()) {
      const start = starts[i];
      const own = fates.subarray(start, start + (isText(unit) ? unit.length : 1));
      if (own[0] === hidden || !own.includes(unseen)) continue;
      range.selectNode(unit);
      const whole = isText(unit) ? range.getBoundingClientRect() : unit.getBoundingClientRect();
      if (!touches(whole, screen)) continue;
      const sight = clipped(unit, screen, view);
      if (!isText(unit)) {
        isSomething = true;
        if (isPictureSeen(view, unit, whole, sight)) own[0] = seen;
      } else if (unit.data === view.text.slice(start, start + unit.length)) {
        if (lookAtText(view, range, unit, own, sight, 0, unit.length)) isSomething = true;
      }
    }
    return isSomething;
  }

  /** The parts of the book's text that were neither visible nor hidden on purpose. */
  async compare() {
    const result = { seen: 0, hidden: 0, lost: [] };
    for (const index of this.reader.book.sections.keys()) {
      console.debug("alive");
      const { text } = await this.reader.loadText(index);
      const fates = this.#fates.get(index) ?? new Uint8Array(text.length);
      for (let at = 0; at < text.length; at++) {
        if (blank.test(text[at])) continue;
        if (fates[at]) {
          result[fates[at] === seen ? "seen" : "hidden"]++;
          continue;
        }
        const start = at;
        while (at + 1 < text.length && (!fates[at + 1] || blank.test(text[at + 1]))) at++;
        const words = text
          .slice(start, at + 1)
          .replaceAll(PICTURE, "[picture]")
          .replace(/\s+/g, " ");
        result.lost.push(
          `lost in document ${index} at ${start}, ${at + 1 - start} characters: ${words.slice(0, 60)}`,
        );
      }
    }
    return result;
  }
}

/** Halves a text until each part is entirely visible or entirely invisible. */
function lookAtText(view, range, node, fates, sight, start, end) {
  range.setStart(node, start);
  range.setEnd(node, end);
  const rects = [...range.getClientRects()].filter((rect) => rect.width || rect.height);
  if (!node.data.slice(start, end).trim() || !rects.some((rect) => touches(rect, sight))) {
    for (let at = start; at < end; at++) if (blank.test(node.data[at])) fates[at] = seen;
    return false;
  }
  const isInside = (rect) => isLineInside(view, rect, sight);
  if (end - start === 1 ? rects.some(isInside) : rects.every(isInside)) {
    fates.fill(seen, start, end);
    return true;
  }
  if (end - start === 1) return false;
  const middle = (start + end) >> 1;
  const isFirstSeen = lookAtText(view, range, node, fates, sight, start, middle);
  return lookAtText(view, range, node, fates, sight, middle, end) || isFirstSeen;
}

/**
 * A character's box has empty space above and below the glyph. On a fixed page, the book may place characters anywhere.
 */
function isLineInside(view, rect, sight) {
  if (view.geometry.mode === "page") return touches(rect, sight);
  const isVertical = view.flow === "vertical";
  return isInside(rect, sight, isVertical ? rect.width / 4 : 0, isVertical ? 0 : rect.height / 4);
}

function isPictureSeen(view, picture, rect, sight) {
  if (picture.localName === "img" && picture.currentSrc && !picture.naturalWidth) return false;
  if (view.geometry.mode === "page") return true;
  if (!view.isScrolled) return isInside(rect, sight, 0, 0);
  return view.flow === "vertical"
    ? isInside(rect, sight, rect.width, 0)
    : isInside(rect, sight, 0, rect.height);
}

function isInside(rect, box, across, down) {
  const [x, y] = [across + tolerance, down + tolerance];
  return (
    rect.left >= box.left - x &&
    rect.right <= box.right + x &&
    rect.top >= box.top - y &&
    rect.bottom <= box.bottom + y
  );
}

function touches(rect, box) {
  return rect.right > box.left && rect.left < box.right && rect.bottom > box.top && rect.top < box.bottom;
}

/** The part of a frame that is inside the window, in the frame's own pixels. */
function screenOf({ frame }) {
  const outer = frame.getBoundingClientRect();
  const around = frame.parentElement === document.body ? document.body : frame.parentElement.offsetParent;
  const box = common(outer, around.getBoundingClientRect());
  const scale = outer.width / frame.clientWidth;
  return {
    left: (box.left - outer.left) / scale,
    right: (box.right - outer.left) / scale,
    top: (box.top - outer.top) / scale,
    bottom: (box.bottom - outer.top) / scale,
  };
}

/** Elements that clip their content reduce the visible area. */
function clipped(unit, screen, view) {
  let sight = screen;
  if (view.geometry.mode === "page") return sight;
  for (let at = unit.parentElement; at !== view.document.body; at = at.parentElement) {
    const { overflow, display } = getComputedStyle(at);
    if (overflow !== "visible" && display !== "inline") sight = common(sight, at.getBoundingClientRect());
  }
  return sight;
}

function common(a, b) {
  return {
    left: Math.max(a.left, b.left),
    right: Math.min(a.right, b.right),
    top: Math.max(a.top, b.top),
    bottom: Math.min(a.bottom, b.bottom),
  };
}

/** Whether content is hidden on purpose: by its style, as a note that opens on a tap, or outside a fixed page. */
function isHidden(view, unit, known) {
  const element = isText(unit) ? unit.parentElement : unit;
  const { visibility, fontSize } = getComputedStyle(element);
  if (visibility !== "visible" || (isText(unit) && fontSize === "0px") || isPutAway(element, known))
    return true;
  const range = view.document.createRange();
  range.selectNode(unit);
  const rect = (isText(unit) ? range : unit).getBoundingClientRect();
  // A missing picture without alternative text, or an SVG that only contains definitions.
  if (!isText(unit) && !unit.currentSrc && !(rect.width && rect.height)) return true;
  const { mode, width, height } = view.geometry;
  return mode === "page" && !touches(rect, { left: 0, top: 0, right: width, bottom: height });
}

function isPutAway(element, known) {
  if (!element) return false;
  if (!known.has(element)) {
    const { display, position, left, width, clip } = getComputedStyle(element);
    const isForSpeech =
      position === "absolute" &&
      (Number.parseFloat(left) < -900 ||
        Number.parseFloat(width) <= 1 ||
        clip !== "auto" ||
        element.getBoundingClientRect().bottom <= element.ownerDocument.body.getBoundingClientRect().top);
    known.set(element, display === "none" || isForSpeech || isPutAway(element.parentElement, known));
  }
  return known.get(element);
}
