// Text that overflows its page is cut off and can't be read. Overflow is found by measuring and removed with the
// smallest possible change. A style sheet alone would have to change every box of every book.

import type { PageView } from "./pageView";

/** Lists the fixes that have been applied to an element. */
const mark = "data-pavrik-fit";
const mostPasses = 10;
/** Tables are not scaled below this font size; their words are broken instead. */
const smallestLetters = 10;
/** A longer word is probably a web address or the like, and may be broken anywhere. */
const longWord = /\S{18}/;

export function overflowSheet(strong: string): string {
  const by = (means: string) => `${strong}:not(#d) [${mark}~=${means}]`;
  return `
${by("narrow")}{margin-inline:0 !important;text-indent:0 !important;min-inline-size:0 !important;max-inline-size:100% !important;
box-sizing:border-box !important;position:static !important;transform:none !important;flex-wrap:wrap !important}
${by("bare")}{padding-inline:0 !important;inline-size:auto !important;float:none !important;grid-template-columns:none !important;grid-auto-flow:row !important}
${by("wrap")},${by("wrap")}:is(table,td,th) :is(td,th,td *,th *){overflow-wrap:anywhere !important;text-wrap-mode:wrap !important;word-break:normal !important}
@supports not (text-wrap-mode:wrap){${by("wrap")}:not(pre,code){white-space:normal !important}}
${by("tight")} :is(td,th,col){padding-inline:0.25em !important;inline-size:auto !important;min-inline-size:0 !important}
${by("tight")} :is(td,th) *{min-inline-size:0 !important;text-wrap-mode:wrap !important}
${by("fixed")}{table-layout:fixed !important;inline-size:100% !important}
${by("small")}{font-size:var(--pavrik-small) !important}
${by("small")} :is(table,td,th,div,p,li,dd,dt,pre,blockquote,span,a,font,cite){font-size:inherit !important}
${by("scaled")}{display:inline-block !important;inline-size:max-content !important;max-inline-size:none !important;
transform:scale(var(--pavrik-scale)) !important;transform-origin:0 0 !important;margin-inline-end:var(--pavrik-spare) !important;
vertical-align:top !important;margin-block-end:var(--pavrik-below) !important}
${by("open")}{block-size:auto !important;max-block-size:none !important;overflow:visible !important;contain:none !important}
${by("block")}{display:block !important;writing-mode:inherit !important;position:static !important;float:none !important;columns:auto !important}`;
}

/** Removes all fixes, since another font size or page size needs others. */
export function forgetOverflow({ document }: PageView): void {
  for (const element of document.querySelectorAll(`[${mark}]`)) element.removeAttribute(mark);
}

export function containOverflow(view: PageView): void {
  openBoxes(view);
  for (let pass = 0; pass < mostPasses; pass++) {
    const page = new Page(view);
    if (!page.isSuspect(pass === 0)) return;
    // All elements are measured first, because each change invalidates the layout.
    const changes = page
      .offendersIn(view.document.body)
      .flatMap((offender) => remedyFor(offender, page) ?? []);
    if (!changes.length) return;
    for (const change of changes) change();
  }
}

function has(element: Element, means: string): boolean {
  return element.getAttribute(mark)?.split(" ").includes(means) ?? false;
}

function use(element: Element, means: string, values: Record<string, string> = {}): void {
  if (!has(element, means)) element.setAttribute(mark, `${element.getAttribute(mark) ?? ""} ${means}`);
  for (const [name, value] of Object.entries(values)) {
    if (hasStyle(element)) element.style.setProperty(`--pavrik-${name}`, value);
  }
}

function hasStyle(element: Element): element is Element & ElementCSSInlineStyle {
  return "style" in element;
}

/** A box with a fixed height, or one that scrolls, would hide part of its text or let it run over the text below. */
function openBoxes(view: PageView): void {
  if (!view.mayHave(/height|overflow/, "[style*=height]:not(img),[style*=overflow]")) return;
  const boxes = view.document.querySelectorAll(
    "div,section,article,aside,figure,blockquote,pre,nav,ul,ol,dl,p[class],p[style]",
  );
  const tooSmall = [...boxes].filter((box) => {
    const { overflow, maxBlockSize } = getComputedStyle(box);
    const size = view.flow === "vertical" ? "width" : "height";
    const isFree = maxBlockSize === "none" && String(box.computedStyleMap?.().get(size) ?? "auto") === "auto";
    if ((overflow === "visible" && isFree) || box.clientHeight <= 1 || box.clientWidth <= 1) return false;
    return box.scrollHeight > box.clientHeight + 12 || box.scrollWidth > box.clientWidth + 12;
  });
  for (const box of tooSmall) use(box, "open");
}

interface Offender {
  element: Element;
  /** Whether it is too wide or too high, seen along the lines. */
  way: "wide" | "high";
}

const unbreakable = new Set(["math", "svg", "img"]);

/** A page's measurements along its lines and across them. */
class Page {
  readonly isVertical: boolean;
  readonly #range: Range;
  readonly #origin: number;
  readonly #line: number;
  readonly #step: number;

  constructor(readonly view: PageView) {
    const { document, geometry, flow } = view;
    const { mode, width, height, gap } = geometry;
    this.isVertical = flow === "vertical";
    this.#range = document.createRange();
    this.#line = this.isVertical ? height : mode === "double" ? (width - gap) / 2 : width;
    this.#step = view.isScrolled ? Number.POSITIVE_INFINITY : this.#line + gap;
    const own = document.documentElement.getBoundingClientRect();
    this.#origin = this.isVertical ? own.top : flow === "rtl" ? own.right - this.#line : own.left;
  }

  /**
   * A quick check whether any element may overflow. Overflow before the start of a
   * line does not change the scroll size.
   */
  isSuspect(isFirstLook: boolean): boolean {
    const { body, documentElement: root } = this.view.document;
    const reachesBack =
      /(?:margin[a-z-]*|left|right):[^;}]{0,40}-\.?\d|position:\s*(?:abs|rel)|transform:\s*(?:trans|rot|sca)/;
    return (
      !isFirstLook ||
      this.#overflows(body) ||
      (!this.view.isScrolled &&
        (this.isVertical
          ? root.scrollWidth > root.clientWidth + 1
          : root.scrollHeight > root.clientHeight + 1)) ||
      this.view.mayHave(reachesBack, '[style*=":-"],[style*=": -"],[style*=position],[dir],table,math')
    );
  }

  #overflows({ scrollWidth, clientWidth, scrollHeight, clientHeight }: Element): boolean {
    return this.isVertical ? scrollHeight > clientHeight + 1 : scrollWidth > clientWidth + 1;
  }

  offendersIn(parent: Element): Offender[] {
    const found: Offender[] = [];
    for (let element = parent.firstElementChild; element; element = element.nextElementSibling) {
      const way = this.#wayOut(this.rectsOf(element));
      if (way && isPutAside(element)) continue;
      const isWhole = unbreakable.has(element.localName) || (way !== undefined && isCause(element, way));
      const inner = isWhole ? [] : this.offendersIn(element);
      if (inner.length) for (const offender of inner) found.push(offender);
      else if (way) found.push({ element, way });
      else if (!isWhole && this.#overflows(element) && this.#wayOut(this.#contentOf(element))) {
        found.push({ element, way: "wide" });
      }
    }
    return found;
  }

  #contentOf(element: Element): DOMRect[] {
    this.#range.selectNodeContents(element);
    return [...this.#range.getClientRects()];
  }

  /** A formula's own box is never wider than its page, even if its content is. */
  rectsOf(element: Element): DOMRect[] {
    if (element.localName !== "math" || !this.#overflows(element)) return [...element.getClientRects()];
    this.#range.selectNodeContents(element);
    return [this.#range.getBoundingClientRect()];
  }

  #wayOut(rects: DOMRect[]): Offender["way"] | undefined {
    const { gap, width, height } = this.view.geometry;
    for (const rect of rects) {
      if (!rect.width || !rect.height) continue;
      const from = (this.isVertical ? rect.top : rect.left) - this.#origin;
      const page = this.view.isScrolled ? 0 : Math.floor((from + gap / 2 + 1) / this.#step) * this.#step;
      if (from - page < -1.5 || from - page + this.along(rect) > this.#line + 1.5) return "wide";
      if (this.view.isScrolled) continue;
      if (this.isVertical ? rect.left < -4 || rect.width > width : rect.bottom > height + 4) return "high";
    }
    return undefined;
  }

  along(rect: DOMRect): number {
    return this.isVertical ? rect.height : rect.width;
  }

  /** The width that a block has for its lines. */
  roomIn(holder: Element): number {
    const { paddingInlineStart, paddingInlineEnd } = getComputedStyle(holder);
    const outer = this.along(holder.getClientRects()[0] ?? new DOMRect());
    return (
      Math.min(this.#line, outer) -
      Number.parseFloat(paddingInlineStart) -
      Number.parseFloat(paddingInlineEnd)
    );
  }

  isCramped(holder: Element): boolean {
    return this.roomIn(holder) < this.#line / 5 && !holder.closest("td,th");
  }

  /** The scale at which an element would fit. */
  shareOf({ element, way }: Offender): number {
    const rects = this.rectsOf(element);
    if (way === "high") {
      const { width, height } = this.view.geometry;
      const across = Math.max(...rects.map((rect) => (this.isVertical ? rect.width : rect.height)));
      return Math.min(0.95, ((this.isVertical ? width : height) - 40) / across);
    }
    const room = this.roomIn(holderOf(element));
    return (room - 2) / Math.max(...rects.map((rect) => this.along(rect)));
  }
}

/** Whether to change the overflowing element itself before its content. */
function isCause(element: Element, way: Offender["way"]): boolean {
  const { display, overflow, writingMode, position } = getComputedStyle(element);
  if (display === "inline") return false;
  if (way === "wide") return !has(element, element.localName === "table" ? "fixed" : "narrow");
  const isTurned = writingMode !== getComputedStyle(element.ownerDocument.body).writingMode;
  const goesOnOverPages =
    !display.startsWith("inline") && overflow === "visible" && !isTurned && position !== "absolute";
  return !goesOnOverPages && !has(element, "block");
}

/** The block that contains an element's line. */
function holderOf(element: Element): Element {
  let holder = element.parentElement ?? element;
  while (holder.parentElement && /^(inline|contents)$/.test(getComputedStyle(holder).display))
    holder = holder.parentElement;
  return holder;
}

/** Text for screen readers only is placed far outside the page, or in a box of one pixel. */
function isPutAside(element: Element): boolean {
  const { position, left, width } = getComputedStyle(element);
  return position === "absolute" && (Number.parseFloat(left) < -900 || Number.parseFloat(width) <= 1);
}

/** Makes more room for an element if the surrounding boxes leave it hardly any. */
function remedyAround({ parentElement: box, ownerDocument }: Element, page: Page): (() => void) | undefined {
  if (!box || box === ownerDocument.body) return undefined;
  // Boxes side by side are stacked before one of them becomes too narrow.
  if (!has(box, "narrow") && getComputedStyle(box).display.includes("flex")) return () => use(box, "narrow");
  if (has(box, "bare") || !page.isCramped(box)) return undefined;
  // In nested boxes, each may add only a little, but together they may take the whole line.
  return () => {
    for (let at: Element | null = box; at && at !== ownerDocument.body; at = at.parentElement)
      use(at, "narrow bare");
  };
}

/** The next fix to try; undefined when none is left. */
function remedyFor(offender: Offender, page: Page): (() => void) | undefined {
  const { element, way } = offender;
  const next = (...list: string[]) => {
    const means = list.find((each) => !has(element, each));
    return means ? () => use(element, means) : undefined;
  };
  const around = way === "wide" && remedyAround(element, page);
  if (around) return around;
  if (!unbreakable.has(element.localName) && way === "high") return next("open", "block");
  if (!unbreakable.has(element.localName) && element.localName !== "table") {
    return has(element, "narrow") ? next("bare", "block") : () => use(element, "narrow wrap");
  }

  const share = page.shareOf(offender);
  if (share >= 1) {
    // The element is not too large but indented too far.
    const holder = holderOf(element);
    return next("narrow") && (() => [element, holder].forEach((each) => void use(each, "narrow")));
  }
  const letters = Number.parseFloat(getComputedStyle(element).fontSize);
  const smaller = (size: number) => () => use(element, "small", { small: `${size.toFixed(1)}px` });
  if (element.localName === "math") {
    if (!has(element, "scaled") && letters * share >= smallestLetters) return smaller(letters * share * 0.98);
    // Browsers enforce a minimum font size, so the element is scaled by a transform.
    const before = has(element, "scaled")
      ? Number(getComputedStyle(element).getPropertyValue("--pavrik-scale"))
      : 1;
    const whole = page.along(page.rectsOf(element)[0] ?? new DOMRect()) / before;
    const scale = before * share;
    // A transform does not change the layout, so negative margins take back the free space.
    const [spare, below] = [`${whole * (scale - 1)}px`, `${element.clientHeight * (scale - 1)}px`];
    return () => use(element, "scaled", { scale: String(scale), spare, below });
  }
  if (element.localName !== "table") return next("narrow");
  if (!has(element, "tight")) {
    return () => {
      use(element, "narrow tight");
      for (const cell of element.querySelectorAll("td,th"))
        if (longWord.test(cell.textContent ?? "")) use(cell, "wrap");
    };
  }
  return letters > smallestLetters
    ? smaller(Math.max(smallestLetters, letters * share * 0.96))
    : next("wrap", "fixed");
}
