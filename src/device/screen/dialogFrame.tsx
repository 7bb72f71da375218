// Traps the keyboard focus in an open sheet or dialog: Tab cycles through it, the arrow keys move between rows, and the
// focus returns to its previous element at the end.

import {
  type KeyboardEvent,
  type ReactNode,
  type RefObject,
  type SyntheticEvent,
  useCallback,
  useEffect,
  useLayoutEffect,
  useRef,
} from "react";
import { stopsIn } from "./focusOrder";

export type DialogRef = RefObject<HTMLDivElement | null>;

/** What had the focus before each dialog. */
const openers = new WeakMap<Element, Element | null>();

/** For the component that opens the dialog; the frame may stay a moment longer, while it moves away. */
export function useDialogFocus(): DialogRef {
  const frame = useRef<HTMLDivElement | null>(null);
  const left = useRef<HTMLDivElement | null>(null);
  // The frame itself may be gone when the focus can be moved.
  useLayoutEffect(
    () => () => {
      left.current = frame.current;
    },
    [],
  );
  useEffect(
    () => () => {
      const now = document.activeElement;
      const isLost = !now || now === document.body || left.current?.contains(now);
      const opener = left.current && openers.get(left.current);
      if (isLost && opener instanceof HTMLElement) opener.focus({ preventScroll: true });
    },
    [],
  );
  return frame;
}

export function DialogFrame({
  frame,
  title,
  children,
}: {
  frame: DialogRef;
  title: string;
  children: ReactNode;
}) {
  const takeFocus = useCallback(() => frame.current?.focus({ preventScroll: true }), [frame]);
  useEffect(() => {
    if (!frame.current) return;
    openers.set(frame.current, document.activeElement);
    holdStill(frame.current);
    takeFocus();
    const watcher = new ResizeObserver(() => showField(frame.current));
    watcher.observe(frame.current);
    return () => watcher.disconnect();
  }, [frame, takeFocus]);
  // A press beside the controls takes the focus from them.
  const keepFocus = () => document.activeElement === document.body && takeFocus();
  return (
    <div
      ref={frame}
      role="dialog"
      aria-modal
      aria-label={title}
      tabIndex={-1}
      // In the capture phase, because text fields stop the propagation of their keys.
      onKeyDownCapture={(event) => isInside(event) && moveFocus(event)}
      onBlur={(event) => isInside(event) && setTimeout(keepFocus)}
      style={{ display: "flex", flexDirection: "column", flex: 1, minHeight: 0, outline: "none" }}
    >
      {children}
    </div>
  );
}

/** React also tells of what happens in a menu that was opened from here, though it is a dialog of its own. */
function isInside({ currentTarget, target }: SyntheticEvent<Element>): boolean {
  return target instanceof Node && currentTarget.contains(target);
}

/**
 * A box that hides its overflow still scrolls to what takes the focus, and nobody can scroll it back: a sheet whose row
 * was reached on its way up would stay too high. A box that clips never scrolls.
 */
function holdStill(frame: HTMLElement): void {
  for (let box = frame.parentElement; box && box !== document.body; box = box.parentElement) {
    if (getComputedStyle(box).overflow === "hidden") box.style.overflow = "clip";
  }
}

/** A keyboard on the screen leaves less room, and must not hide the field that it types into. */
function showField(frame: HTMLElement | null): void {
  const field = document.activeElement;
  if (frame?.contains(field) && field?.matches("input, textarea")) field.scrollIntoView({ block: "nearest" });
}

const steps: Record<string, number> = { ArrowDown: 1, ArrowUp: -1, Tab: 1 };

function moveFocus(event: KeyboardEvent<HTMLDivElement>): void {
  const step = event.key === "Tab" && event.shiftKey ? -1 : steps[event.key];
  const { activeElement } = document;
  if (!step || event.nativeEvent.isComposing || (event.key !== "Tab" && needsArrows(activeElement))) return;
  const stops = stopsIn(event.currentTarget);
  const at = stops.findIndex((stop) => stop.matches(":focus"));
  const next = at < 0 && step < 0 ? stops.length - 1 : at + step;
  event.preventDefault();
  // Tab goes round. The arrow keys stay at the end, where a long list may still be growing.
  const end = event.key === "Tab" ? stops[next < 0 ? stops.length - 1 : 0] : undefined;
  (stops[next] ?? end)?.focus();
}

/** Where the arrow keys move something else. */
function needsArrows(element: Element | null): boolean {
  return !!element?.matches("textarea, select, input[type=range], [role=slider], [role=adjustable]");
}
