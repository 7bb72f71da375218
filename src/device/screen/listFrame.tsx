// What a keyboard and a mouse need of a list that draws only the rows in sight: the keys lead through all of them, the
// focus outlasts a new drawing, and there is a scroll bar.

import { type CSSProperties, type ReactNode, type Ref, useEffect, useImperativeHandle, useRef } from "react";
import { stopsIn } from "./focusOrder";
import { isInSight, ListKeys } from "./listKeys";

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
    const list = frame.current;
    if (!list) return;
    const listKeys = new ListKeys(list, scrollToEnd);
    const hear = (event: KeyboardEvent) => {
      if (event.defaultPrevented || event.altKey || !isInFront(list)) return;
      // Who returns to the list may press Enter before it is drawn.
      const isAway = event.target === document.body && focused.current?.stop.isConnected === false;
      isEnterDue.current = isAway && event.key === "Enter";
      if (listKeys.press(event)) event.preventDefault();
    };
    // A field keeps its keys to itself.
    const hearField = (event: KeyboardEvent) => {
      if (event.target instanceof HTMLInputElement) hear(event);
    };
    window.addEventListener("keydown", hear);
    window.addEventListener("keydown", hearField, true);
    return () => {
      window.removeEventListener("keydown", hear);
      window.removeEventListener("keydown", hearField, true);
    };
  }, [scrollToEnd]);

  useImperativeHandle(ref, () => ({
    restoreFocus() {
      const last = focused.current;
      if (!last || !frame.current || document.activeElement !== document.body) return;
      const list = frame.current;
      const stops = stopsIn(list).filter((stop) => isInSight(stop, list));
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

const column: CSSProperties = { display: "flex", flexDirection: "column", flex: 1, minHeight: 0 };
const row: CSSProperties = { display: "flex", flexDirection: "row" };
