// Moves a page sideways under the user's finger. This is only an animation: the current place does not change.

export const slideTiming = { duration: 250, easing: "cubic-bezier(0.2, 0.7, 0.3, 1)" };

export class Pull {
  #distance: number | undefined;
  #animation: Animation | undefined;

  constructor(
    private readonly element: Element,
    /** Makes the neighbouring page visible: 1 for the one on the right, 0 for none. */
    private readonly showBeside: (side: -1 | 0 | 1) => void = () => {},
  ) {}

  hold(distance: number): void {
    this.#animation?.cancel();
    this.showBeside(distance < 0 ? 1 : -1);
    const aside = { transform: `translateX(${distance}px)` };
    this.#animation = this.element.animate([aside, aside], Number.POSITIVE_INFINITY);
    this.#distance = distance;
  }

  /** Resets the page at once and returns its displacement, from which a turn's animation continues. */
  take(): number {
    const distance = this.#distance ?? 0;
    this.#animation?.cancel();
    this.#distance = undefined;
    this.showBeside(0);
    return distance;
  }

  /** Animates the page back unless a turn has taken over. */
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
