// What the keys do in a long list that draws only the rows in sight: the arrows, Home, End and the paging keys lead the
// focus through it, and Tab goes through all of its rows.

import { stopsIn } from "./focusOrder";

interface Place {
  x: number;
  y: number;
}

/** The focus goes on when the list has scrolled and its rows are drawn: to the stop that `pick` finds. */
interface Journey {
  from: Place;
  pick: (stops: readonly HTMLElement[]) => HTMLElement | undefined;
}

/** For so many frames a list stands still before its rows count as drawn. */
const stillFrames = 4;
/** Before it counts as arrived: on the way to its end it halts to measure rows. */
const longStillFrames = 30;

export class ListKeys {
  /** The search field from which an arrow led into the list. */
  #field: HTMLElement | null = null;
  #journey: Journey | null = null;

  constructor(
    readonly frame: HTMLElement,
    /** Only the list knows how long it will turn out to be. */
    readonly scrollToEnd: () => void,
  ) {}

  /** Answers whether the key was the list's. */
  press({ key, shiftKey, ctrlKey, metaKey, target }: KeyboardEvent): boolean {
    const scroller = [...this.frame.querySelectorAll("div")].find(
      (box) => getComputedStyle(box).overflowY === "auto",
    );
    if (!scroller || !(target instanceof HTMLElement)) return false;
    const isInside = scroller.contains(target);
    // A search field has no use for these three.
    const isForList = !isInside && ["ArrowDown", "PageDown", "PageUp"].includes(key);
    if (target.matches(isForList ? "textarea" : "input, textarea")) return false;
    if (key === "Tab") return isInside && tabFrom(scroller, target, shiftKey ? -1 : 1);
    if (key === " " && !target.matches("button"))
      return this.#page(scroller, target, shiftKey ? "PageUp" : "PageDown");
    if (!key.startsWith("Arrow")) return this.#page(scroller, target, key);
    if (shiftKey || ctrlKey || metaKey) return false;
    this.#journey = null;
    if (isInside) return this.#move(scroller, target, key);
    return key === "ArrowDown" && this.#enter(scroller, target);
  }

  #enter(scroller: HTMLElement, from: HTMLElement): boolean {
    this.#field = from.matches("input") ? from : null;
    const stops = rowStops(scroller);
    const first = stops.find((stop) => isWholeIn(stop, scroller)) ?? stops[0];
    if (first) focus(first);
    return !!first;
  }

  #move(scroller: HTMLElement, from: HTMLElement, key: string): boolean {
    const onwards = getComputedStyle(scroller).direction === "rtl" ? "ArrowLeft" : "ArrowRight";
    const step = key === "ArrowDown" || key === onwards ? 1 : -1;
    const isLevel = key === "ArrowLeft" || key === "ArrowRight";
    const next = isLevel ? stopBeside(scroller, from, step) : stopBeyond(scroller, from, step);
    if (next) focus(next);
    // The next row may not have been drawn yet.
    else if (!scrollBy(scroller, step * from.offsetHeight) && key === "ArrowUp") this.#field?.focus();
    return true;
  }

  /** Scrolls wherever the focus is. If it is on a row, it comes along. */
  #page(scroller: HTMLElement, target: HTMLElement, key: string): boolean {
    const from = this.#journey?.from ?? (target.closest("[data-row]") ? centreOf(target) : undefined);
    let pick: Journey["pick"] = (stops) => (from ? nearest(stops, from) : undefined);
    const first: Journey["pick"] = (stops) => stops[0];
    const last: Journey["pick"] = (stops) => (roomBelow(scroller) <= 1 ? stops.at(-1) : undefined);
    if (key === "End") {
      this.scrollToEnd();
      pick = last;
    } else if (key === "Home") {
      scroller.scrollTop = 0;
      pick = first;
    } else if (key === "PageDown" || key === "PageUp") {
      const step = key === "PageUp" ? -1 : 1;
      if (!scrollBy(scroller, step * scroller.clientHeight * 0.85)) pick = step > 0 ? last : first;
    } else return false;
    if (from) this.#travel(scroller, { from, pick });
    return true;
  }

  #travel(scroller: HTMLElement, journey: Journey): void {
    this.#journey = journey;
    let [top, frames] = [scroller.scrollTop, 0];
    let reached: Element | null = null;
    const look = () => {
      const active = document.activeElement;
      const isElsewhere = reached && active !== reached && active !== document.body;
      if (this.#journey !== journey) return;
      if (isElsewhere || !scroller.isConnected || frames > longStillFrames) {
        this.#journey = null;
        return;
      }
      frames = scroller.scrollTop === top ? frames + 1 : 0;
      top = scroller.scrollTop;
      const next = frames >= stillFrames && journey.pick(rowStops(scroller));
      if (next && next !== reached) {
        reached = next;
        focus(next);
        journey.from = centreOf(next);
      }
      requestAnimationFrame(look);
    };
    requestAnimationFrame(look);
  }
}

export function isInSight(element: Element, frame: Element): boolean {
  const [inner, outer] = [element.getBoundingClientRect(), frame.getBoundingClientRect()];
  return inner.bottom > outer.top && inner.top < outer.bottom;
}

function isWholeIn(element: Element, frame: Element): boolean {
  const [inner, outer] = [element.getBoundingClientRect(), frame.getBoundingClientRect()];
  return inner.top >= outer.top && inner.bottom <= outer.bottom;
}

const rowStops = (scroller: Element) => stopsIn(scroller).filter((stop) => stop.closest("[data-row]"));

const roomBelow = ({ scrollHeight, scrollTop, clientHeight }: Element) =>
  scrollHeight - scrollTop - clientHeight;

function centreOf(element: Element): Place {
  const { x, y, width, height } = element.getBoundingClientRect();
  return { x: x + width / 2, y: y + height / 2 };
}

function nearest(stops: readonly HTMLElement[], { x, y }: Place): HTMLElement | undefined {
  const distance = (stop: Element) => Math.hypot(centreOf(stop).x - x, centreOf(stop).y - y);
  return [...stops].sort((a, b) => distance(a) - distance(b))[0];
}

function focus(stop: HTMLElement): void {
  stop.focus({ preventScroll: true });
  stop.scrollIntoView({ block: "nearest" });
}

/** Answers whether there was anything to scroll. */
function scrollBy(scroller: Element, distance: number): boolean {
  const before = scroller.scrollTop;
  scroller.scrollTop += distance;
  return scroller.scrollTop !== before;
}

function stopBeside(scroller: Element, from: HTMLElement, step: 1 | -1): HTMLElement | undefined {
  const stops = stopsIn(scroller);
  return stops[stops.indexOf(from) + step];
}

/** Of the next line above or below, the stop in the same column. */
function stopBeyond(scroller: Element, from: HTMLElement, step: 1 | -1): HTMLElement | undefined {
  // Cards of one row can differ in height.
  const lineOf = (stop: Element) => (stop.closest("[data-row]") ?? stop).getBoundingClientRect();
  const here = lineOf(from);
  const gapTo = (stop: Element) =>
    step > 0 ? lineOf(stop).top - here.bottom : here.top - lineOf(stop).bottom;
  const beyond = stopsIn(scroller).filter((stop) => gapTo(stop) > -5);
  const gap = Math.min(...beyond.map(gapTo));
  const { x, y } = centreOf(from);
  return nearest(
    beyond.filter((stop) => gapTo(stop) < gap + 5),
    { x, y: y + step * here.height },
  );
}

/** Answers whether the focus has moved; otherwise the browser leads it out of the list. */
function tabFrom(scroller: HTMLElement, from: HTMLElement, step: 1 | -1): boolean {
  const next = stopBeside(scroller, from, step);
  const [here, there] = [from.getBoundingClientRect(), next?.getBoundingClientRect()];
  const gap = there ? Math.max(there.top - here.bottom, here.top - there.bottom) : Number.POSITIVE_INFINITY;
  // The next row may not have been drawn yet.
  if (gap > scroller.clientHeight && scrollBy(scroller, step * here.height)) return true;
  // Without a next one, the browser leads out of the list from the element that it takes for the last.
  const outermost = stopsIn(scroller).sort((a, b) =>
    a.compareDocumentPosition(b) & Node.DOCUMENT_POSITION_FOLLOWING ? step : -step,
  )[0];
  (next ?? outermost)?.focus({ preventScroll: !next });
  return !!next;
}
