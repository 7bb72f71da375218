// The two content frames. A piece is laid out in the hidden one and then takes the place of the other,
// so that nothing half-built is seen and both can slide past each other.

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
    /** What the last book left on show: it stays until there is something new to see. */
    private before: Stage | undefined,
  ) {}

  close(): void {
    this.clear();
    for (const { frame } of this.#views) frame.remove();
    this.#views = [];
    this.#others.forEach((element) => {
      element.remove();
    });
  }

  /** Something beside the frames that belongs to this book and goes with it. */
  adopt(element: HTMLElement): void {
    this.#others.push(element);
  }

  /** Takes away what the last book left. */
  clear(): void {
    this.before?.close();
    this.before = undefined;
  }

  /** The frame that is not on show, made when it is first needed. */
  async spare(attach: (view: PageView) => void): Promise<PageView> {
    this.finish();
    const free = this.#views.find((view) => view !== this.current);
    if (free) return free;
    const view = new PageView(await takeFrame());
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
    // The second frame is made when the first page has been seen.
    if (this.#views.length < 2) setTimeout(prepareFrame, 100);
    for (const other of this.#views) other.frame.style.visibility = other === view ? "visible" : "hidden";
  }

  /** Something else is on show: a fixed page. */
  hide(): void {
    this.finish();
    this.current = undefined;
    this.clear();
    for (const { frame } of this.#views) frame.style.visibility = "hidden";
  }

  /**
   * Shows the turn that has just been made. Purely for the eye: the page already stands, and off-screen,
   * where animations do not run, nothing waits for this one.
   */
  slide(from: PageView, to: PageView, pages: number, animation: TurnAnimation): void {
    this.finish();
    const pulled = from.pull.take();
    if (animation !== "sliding" || !pages || to.isScrolled || document.visibilityState === "hidden") return;
    // Where the new page comes from.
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
    this.#running = [out, into];
  }

  /** When the text stands where it belongs, also after a turn that is shown from the next moment on. */
  async atRest(): Promise<void> {
    await null;
    while (this.#running.some(({ playState }) => playState === "running")) {
      await Promise.allSettled(this.#running.map(({ finished }) => finished));
    }
  }

  /** Ends a turn that is being shown. Old web views can't tell where words are while it runs. */
  finish(): void {
    if (!this.#running.length) return;
    for (const animation of this.#running) animation.finish();
    this.#running = [];
    this.current?.showBeside(0);
  }
}
