// What a keyboard and a mouse need of a list that draws only the rows in sight: Tab goes through all of them, the paging
// keys scroll wherever the focus is, the focus outlasts a new drawing, and there is a scroll bar.

import { type CSSProperties, type ReactNode, type Ref, useEffect, useImperativeHandle, useRef } from "react";
import { stopsIn } from "./focusOrder";

/** A finger needs none. */
export const showsScrollBar = globalThis.matchMedia?.("(any-pointer: fine)").matches ?? false;

/** A screen under another one has no size here, and every row of its list would seem to fit. */
export const coveredScreensHaveSize: boolean = false;

export interface ListFrameHandle {
  /** When the list has been drawn anew: the focus goes back to its item, or to the one that stands in its place. */
  restoreFocus: () => void;
}

interface ListFrameProps {
  ref: Ref<ListFrameHandle>;
  /** Only the list knows how long it will turn out to be. */
  scrollToEnd: () => void;
  children: ReactNode;
}

export function ListFrame({ ref, scrollToEnd, children }: ListFrameProps) {
  const frame = useRef<HTMLDivElement>(null);
  const focused = useRef<{ stop: Element; name: string | null; place: DOMRect } | null>(null);
  const isEnterDue = useRef(false);

  useEffect(() => {
    const hear = (event: KeyboardEvent) => {
      if (!frame.current || event.defaultPrevented || event.altKey || !isInFront(frame.current)) return;
      // Who returns to the list may press Enter before it is drawn.
      const isAway = event.target === document.body && focused.current?.stop.isConnected === false;
      isEnterDue.current = isAway && event.key === "Enter";
      if (act(frame.current, event, scrollToEnd)) event.preventDefault();
    };
    window.addEventListener("keydown", hear);
    return () => window.removeEventListener("keydown", hear);
  }, [scrollToEnd]);

  useImperativeHandle(ref, () => ({
    restoreFocus() {
      const last = focused.current;
      if (!last || !frame.current || document.activeElement !== document.body) return;
      const stops = stopsIn(frame.current).filter((stop) => isInSight(stop, frame.current));
      const distance = (stop: Element) => {
        const { x, y } = stop.getBoundingClientRect();
        return stop.ariaLabel === last.name ? -1 : Math.hypot(x - last.place.x, y - last.place.y);
      };
      const next = stops.sort((a, b) => distance(a) - distance(b))[0];
      next?.focus({ preventScroll: true });
      if (isEnterDue.current && next?.ariaLabel === last.name) next.click();
      isEnterDue.current = false;
    },
  }));

  const remember = ({ target }: { target: EventTarget }) => {
    if (!(target instanceof Element)) return;
    const isByKeys = target.matches(":focus-visible");
    const [name, place] = [target.ariaLabel, target.getBoundingClientRect()];
    focused.current = isByKeys ? { stop: target, name, place } : null;
  };
  return (
    <div ref={frame} onFocusCapture={remember} onKeyDownCapture={remember} style={column}>
      {children}
    </div>
  );
}

/** Around each row of the list. */
export function RowFrame({ children }: { children: ReactNode }) {
  return (
    <div data-row style={row}>
      {children}
    </div>
  );
}

function isInFront(frame: Element): boolean {
  const dialog = [...document.querySelectorAll("[aria-modal=true]")].at(-1);
  return frame.childElementCount > 0 && (dialog?.contains(frame) ?? true);
}

function isInSight(element: Element, frame: Element | null): boolean {
  const [inner, outer] = [element.getBoundingClientRect(), frame?.getBoundingClientRect()];
  return !!outer && inner.bottom > outer.top && inner.top < outer.bottom;
}

/** Answers whether the key was the list's. */
function act(frame: Element, { key, shiftKey, target }: KeyboardEvent, scrollToEnd: () => void): boolean {
  const scroller = [...frame.querySelectorAll("div")].find(
    (box) => getComputedStyle(box).overflowY === "auto",
  );
  if (!scroller || !(target instanceof HTMLElement) || target.matches("input, textarea")) return false;
  const page = scroller.clientHeight * 0.85;
  if (key === "Tab") return frame.contains(target) && moveFocus(scroller, target, shiftKey ? -1 : 1);
  if (key === "End") scrollToEnd();
  else if (key === "Home") scroller.scrollTop = 0;
  else if (key === "PageDown" || key === "PageUp") scroller.scrollTop += key === "PageUp" ? -page : page;
  else if (key === " " && !target.matches("button, [role=checkbox]"))
    scroller.scrollTop += shiftKey ? -page : page;
  else return false;
  return true;
}

function moveFocus(scroller: HTMLElement, from: HTMLElement, step: 1 | -1): boolean {
  const stops = stopsIn(scroller);
  const next = stops[stops.indexOf(from) + step];
  const [here, there] = [from.getBoundingClientRect(), next?.getBoundingClientRect()];
  const gap = there ? Math.max(there.top - here.bottom, here.top - there.bottom) : Number.POSITIVE_INFINITY;
  if (gap > scroller.clientHeight) {
    // The next row may not have been drawn yet.
    const before = scroller.scrollTop;
    scroller.scrollTop += step * here.height;
    if (scroller.scrollTop !== before) return true;
  }
  // Without a next one, the browser leads out of the list from the element that it takes for the last.
  const outermost = stops.sort((a, b) =>
    a.compareDocumentPosition(b) & Node.DOCUMENT_POSITION_FOLLOWING ? step : -step,
  )[0];
  (next ?? outermost)?.focus({ preventScroll: !next });
  return !!next;
}

const column: CSSProperties = { display: "flex", flexDirection: "column", flex: 1, minHeight: 0 };
const row: CSSProperties = { display: "flex", flexDirection: "row" };
