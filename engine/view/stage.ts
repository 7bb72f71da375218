// Manages the two content frames. New content is laid out in the hidden frame and then swapped in, so that no
// unfinished page is visible and a turn can show both.

import type { TurnAnimation } from "../protocol";
import { prepareFrame, takeFrame } from "./contentFrame";
import { type Geometry, pageStep } from "./geometry";
import { PageView } from "./pageView";
import { slideTiming } from "./pull";

export class Stage {
  #views: PageView[] = [];
  current: PageView | undefined;
  #running: Animation[] = [];
  readonly #others: HTMLElement[] = [];

  constructor(
    private geometry: Geometry,
    /** The previous book's stage: its last page stays visible until this book shows one. */
    private before: Stage | undefined,
  ) {}

  close(): void {
    this.clear();
    // With a frame that has the focus, the browser would remove it from the whole page.
    if (document.hasFocus()) window.focus();
    for (const { frame } of this.#views) frame.remove();
    this.#views = [];
    this.#others.forEach((element) => {
      element.remove();
    });
  }

  /** Adds an element that is removed together with this stage. */
  adopt(element: HTMLElement): void {
    this.#others.push(element);
  }

  /** Removes the previous book's stage. */
  clear(): void {
    this.before?.close();
    this.before = undefined;
  }

  /** The frame that is not visible, created on first use. */
  async spare(attach: (view: PageView) => void): Promise<PageView> {
    this.finish();
    const free = this.#views.find((view) => view !== this.current);
    if (free) return free;
    const view = new PageView(await takeFrame());
    // Hidden pages have no observers: there the next turn counts again.
    new ResizeObserver(() => view.recount()).observe(view.document.body);
    this.#views.push(view);
    this.#place(view);
    attach(view);
    return view;
  }

  setGeometry(geometry: Geometry): void {
    this.geometry = geometry;
    for (const view of this.#views) this.#place(view);
  }

  #place(view: PageView): void {
    view.showBeside(0);
    const { frame } = view;
    const { inset, top, width, height } = this.geometry;
    frame.style.left = `${inset}px`;
    frame.style.top = `${top}px`;
    frame.style.width = `${width}px`;
    frame.style.height = `${height}px`;
  }

  reveal(view: PageView): void {
    this.current = view;
    this.clear();
    // The second frame is created only after the first page is visible.
    if (this.#views.length < 2) setTimeout(prepareFrame, 100);
    for (const other of this.#views) other.frame.style.visibility = other === view ? "visible" : "hidden";
  }

  /** Hides the frames, because a fixed page is shown instead. */
  hide(): void {
    this.finish();
    this.current = undefined;
    this.clear();
    for (const { frame } of this.#views) frame.style.visibility = "hidden";
  }

  /**
   * Animates a turn that has already been made, from where the finger has left the page. Nothing waits for the animation,
   * since none run in hidden pages.
   */
  slide(
    from: PageView,
    to: PageView,
    pages: number,
    animation: TurnAnimation,
    pulled = from.pull.take(),
  ): void {
    this.finish();
    if (animation !== "sliding" || !pages || to.isScrolled || document.visibilityState === "hidden") return;
    // The side from which the new page comes.
    const side = pageStep(this.geometry, to.flow) * pages * (to.flow === "ltr" ? 1 : -1);
    const slide = (element: Element, ...way: [start: number, end: number]) =>
      element.animate(
        way.map((offset) => ({ transform: `translateX(${offset}px)` })),
        slideTiming,
      );
    if (from === to) {
      to.showBeside(side > 0 ? -1 : 1);
      const turn = slide(to.frame, side + pulled, 0);
      turn.onfinish = () => this.#running.includes(turn) && this.finish();
      this.#running = [turn];
      return;
    }
    if (!this.#views.includes(from)) return;
    from.frame.style.visibility = "visible";
    const out = slide(from.frame, pulled, -side);
    const into = slide(to.frame, side + pulled, 0);
    out.onfinish = out.oncancel = () => {
      if (this.current !== from) from.frame.style.visibility = "hidden";
    };
    into.onfinish = () => to.redraw();
    this.#running = [out, into];
  }

  /** Resolves when no turn is animated, including one that is about to start. */
  async atRest(): Promise<void> {
    await null;
    while (this.#running.some(({ playState }) => playState === "running")) {
      await Promise.allSettled(this.#running.map(({ finished }) => finished));
    }
  }

  /** Ends the animation of a turn. During one, old web views report wrong text positions. */
  finish(): void {
    if (!this.#running.length) return;
    for (const animation of this.#running) animation.finish();
    this.#running = [];
    this.current?.showBeside(0);
  }
}
