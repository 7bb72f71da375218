// An overlay that dims the page except for the text to be read now.

import type { Box } from "./lines";

/**
 * Invisible until `show` gets at least one box; the element stays in the document until `close`.
 */
export class Spotlight {
  readonly #veil = document.createElement("div");

  constructor(colour: string, opacity: number) {
    this.#veil.style.cssText = "position:fixed;inset:0;z-index:1;pointer-events:none;visibility:hidden";
    this.#veil.style.backgroundColor = colour;
    this.#veil.style.opacity = String(opacity);
    document.body.append(this.#veil);
  }

  show(openings: Box[]): void {
    const { innerWidth, innerHeight } = window;
    const holes = openings.map(
      ({ left, top, right, bottom }) => `M${left} ${top}H${right}V${bottom}H${left}Z`,
    );
    // Under evenodd, a point in the window rectangle and one box is cut out, but where two boxes
    // overlap it is dimmed again. The window size is read on each call.
    this.#veil.style.clipPath = `path(evenodd,"M0 0H${innerWidth}V${innerHeight}H0Z${holes.join("")}")`;
    this.#veil.style.visibility = openings.length ? "visible" : "hidden";
  }

  close(): void {
    this.#veil.remove();
  }
}
