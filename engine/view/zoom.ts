// Zooms the content of a scrolled element: by pinching, Ctrl and the wheel, keys, or a double tap. The content is only
// scaled, not laid out again, and is panned by the browser's own scrolling.

import { isShortcut } from "../shortcuts";
import type { Size } from "./imageSize";

export interface Point {
  x: number;
  y: number;
}

const greatest = 8;
const comfortable = 2.5;
const glideTime = 200;
const keyFactors: Record<string, number> = { "+": 1.25, "=": 1.25, "-": 0.8 };

/** How long a tap waits for a second one, in milliseconds. */
export const doubleTapTime = 250;

export class Zoom {
  scale = 1;
  onChange = () => {};
  /** Has the size of the zoomed content, so that the element can be scrolled that far. */
  readonly #room = document.createElement("div");
  readonly #plain: { overflow: string; touchAction: string };
  #shift: Point = { x: 0, y: 0 };
  #glide = 0;

  /** `extent` is the size of the relevant middle part, if the content has empty margins. */
  constructor(
    private readonly element: HTMLElement,
    private readonly content: HTMLElement,
    private readonly extent: () => Size | undefined = () => undefined,
  ) {
    this.#plain = { overflow: element.style.overflow, touchAction: element.style.touchAction };
    content.style.transformOrigin = "0 0";
    this.#room.append(content);
    element.append(this.#room);
    this.refresh();
  }

  get isZoomed(): boolean {
    return this.scale > 1;
  }

  /** To be called when the size of the content has changed. */
  refresh(): void {
    const { scale, element, content } = this;
    if (!this.isZoomed) {
      this.#shift = { x: 0, y: 0 };
      this.#room.style.cssText = "display:contents";
      content.style.transform = "";
      Object.assign(element.style, this.#plain);
      return;
    }
    const whole = { width: content.offsetWidth, height: content.offsetHeight };
    const extent = this.extent() ?? whole;
    const width = Math.max(Math.min(element.clientWidth, whole.width * scale), extent.width * scale);
    const height = Math.max(Math.min(element.clientHeight, whole.height * scale), extent.height * scale);
    this.#shift = { x: (width - whole.width * scale) / 2, y: (height - whole.height * scale) / 2 };
    this.#room.style.cssText = `width:${width}px;height:${height}px;overflow:hidden;overflow:clip`;
    content.style.transform = `translate(${this.#shift.x}px,${this.#shift.y}px) scale(${scale})`;
    Object.assign(element.style, { overflow: "auto", touchAction: "pan-x pan-y" });
  }

  /** The point of the content that is in the element's upper left corner. */
  get corner(): Point {
    const { scrollLeft, scrollTop } = this.element;
    return { x: (scrollLeft - this.#shift.x) / this.scale, y: (scrollTop - this.#shift.y) / this.scale };
  }

  /** Scrolls a point of the content to the upper left corner. */
  show(corner: Point, wanted = this.scale): void {
    // Calculated scales are never quite the same.
    const scale = Math.abs(wanted - this.scale) < 0.001 ? this.scale : wanted;
    if (scale !== this.scale) {
      cancelAnimationFrame(this.#glide);
      this.scale = scale;
      this.refresh();
      this.onChange();
    }
    const { scrollLeft, scrollTop, scrollWidth, scrollHeight, clientWidth, clientHeight } = this.element;
    const within = (distance: number, room: number) => Math.max(0, Math.min(distance, room));
    const left = within(this.#shift.x + corner.x * scale, scrollWidth - clientWidth);
    const top = within(this.#shift.y + corner.y * scale, scrollHeight - clientHeight);
    // If nothing has moved, the scroll position is left alone: setting it would stop a running scroll.
    if (Math.abs(left - scrollLeft) > 1 || Math.abs(top - scrollTop) > 1) this.element.scrollTo(left, top);
  }

  reset(): void {
    cancelAnimationFrame(this.#glide);
    if (this.isZoomed) this.#set(1, this.#middle);
  }

  /** Zooms in at a point of the window, or out completely. */
  toggle(at: Point): void {
    const [from, to] = [this.scale, this.isZoomed ? 1 : comfortable];
    const held = this.#contentAt(at);
    const start = performance.now();
    const step = () => {
      const done = Math.min(1, (performance.now() - start) / glideTime);
      this.#set(from + (to - from) * (1 - (1 - done) ** 3), at, held);
      if (done < 1) this.#glide = requestAnimationFrame(step);
    };
    cancelAnimationFrame(this.#glide);
    step();
  }

  /**
   * Listens for gestures in the page or in a frame. `inWindow` converts a frame's coordinates to those of the window.
   */
  watch(doc: Document, signal?: AbortSignal, inWindow = (point: Point) => point): void {
    let pinch: { width: number; scale: number; held: Point; offset: Point } | undefined;
    const fingers = ({ touches: [one, other] }: TouchEvent) =>
      one &&
      other && {
        // Screen coordinates, since a frame's own coordinates change with the zoom.
        width: Math.max(1, Math.hypot(one.screenX - other.screenX, one.screenY - other.screenY)),
        onScreen: { x: (one.screenX + other.screenX) / 2, y: (one.screenY + other.screenY) / 2 },
        inDocument: { x: (one.clientX + other.clientX) / 2, y: (one.clientY + other.clientY) / 2 },
      };
    const grip = (event: TouchEvent) => {
      const now = fingers(event);
      pinch = undefined;
      if (!now) return;
      cancelAnimationFrame(this.#glide);
      const at = inWindow(now.inDocument);
      const offset = { x: at.x - now.onScreen.x, y: at.y - now.onScreen.y };
      pinch = { width: now.width, scale: this.scale, held: this.#contentAt(at), offset };
    };
    const move = (event: TouchEvent) => {
      const now = fingers(event);
      if (!pinch || !now) return;
      const at = { x: now.onScreen.x + pinch.offset.x, y: now.onScreen.y + pinch.offset.y };
      this.#set((pinch.scale * now.width) / pinch.width, at, pinch.held);
    };
    const wheel = (event: WheelEvent) => {
      if (!event.ctrlKey) return;
      event.preventDefault();
      const factor = Math.exp(-Math.max(-25, Math.min(25, event.deltaY)) / 100);
      this.#set(this.scale * factor, inWindow({ x: event.clientX, y: event.clientY }));
    };
    const press = (event: KeyboardEvent) => {
      // With Ctrl, + and − zoom the browser's window. Ctrl+0 first undoes the zoom of the pages, which the wheel changes
      // together with Ctrl, too.
      const isWhole = event.key === "0" && (event.ctrlKey || event.metaKey) && this.isZoomed;
      const factor = isWhole ? 0 : isShortcut(event) ? undefined : keyFactors[event.key];
      if (factor === undefined) return;
      event.preventDefault();
      this.#set(this.scale * factor, this.#middle);
    };
    for (const name of ["touchstart", "touchend", "touchcancel"] as const) {
      doc.addEventListener(name, grip, { passive: true, signal });
    }
    doc.addEventListener("touchmove", move, { passive: true, signal });
    doc.addEventListener("wheel", wheel, { passive: false, signal });
    doc.addEventListener("keydown", press, { signal });
  }

  get #middle(): Point {
    const { left, top, width, height } = this.element.getBoundingClientRect();
    return { x: left + width / 2, y: top + height / 2 };
  }

  #contentAt({ x, y }: Point): Point {
    const { left, top } = this.content.getBoundingClientRect();
    return { x: (x - left) / this.scale, y: (y - top) / this.scale };
  }

  /** Sets the zoom so that a point of the content is at a given point of the window. */
  #set(scale: number, at: Point, held = this.#contentAt(at)): void {
    this.scale = scale < 1.01 ? 1 : Math.min(greatest, scale);
    this.refresh();
    const { left, top } = this.element.getBoundingClientRect();
    this.element.scrollTo(
      this.#shift.x + held.x * this.scale - (at.x - left),
      this.#shift.y + held.y * this.scale - (at.y - top),
    );
    this.onChange();
  }
}
