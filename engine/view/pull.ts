// A page that a finger holds aside. Like a turn that slides, it is for the eye only: the reader's place stays.

export const slideTiming = { duration: 250, easing: "cubic-bezier(0.2, 0.7, 0.3, 1)" };

export class Pull {
  #distance: number | undefined;
  #animation: Animation | undefined;

  constructor(
    private readonly element: Element,
    /** Brings what lies beside the page into sight: at its right for 1, and nothing any more for 0. */
    private readonly showBeside: (side: -1 | 0 | 1) => void = () => {},
  ) {}

  hold(distance: number): void {
    this.#animation?.cancel();
    this.showBeside(distance < 0 ? 1 : -1);
    const aside = { transform: `translateX(${distance}px)` };
    this.#animation = this.element.animate([aside, aside], Number.POSITIVE_INFINITY);
    this.#distance = distance;
  }

  /** Puts the page back at once, and answers how far it was pulled: a turn goes on from there. */
  take(): number {
    const distance = this.#distance ?? 0;
    this.#animation?.cancel();
    this.#distance = undefined;
    this.showBeside(0);
    return distance;
  }

  /** A page that no turn has taken glides back. */
  letGo(): void {
    if (this.#distance === undefined) return;
    const frames = [{ transform: `translateX(${this.#distance}px)` }, { transform: "none" }];
    this.#animation?.cancel();
    this.#distance = undefined;
    const animation = this.element.animate(frames, slideTiming);
    animation.onfinish = () => this.#animation === animation && this.showBeside(0);
    this.#animation = animation;
  }
}
