// Builds a page as a self-contained SVG: text is drawn as outlines, and pictures are embedded.

import { nextTask } from "../../nextTask";
import type { Size } from "../../view/imageSize";
import type { jobs } from "../../workers/jbig2";
import { startWorker } from "../../workers/start";
import { readAsUrl } from "../cover";
import { showablePicture } from "../office/pictures";
import { cached } from "./cached";
import { type Attributes, type Child, svg } from "./elements";

const mostSteps = 300_000;
const deepest = 60;

const faxes = startWorker<typeof jobs>("jbig2", { timeLimit: 10_000 });
const isJbig2 = (bytes: Uint8Array) => String.fromCharCode(...bytes.subarray(0, 4)) === "\x97JB2";

/** Limits the work for one page, since a file can include its own parts in a circle or thousands of times. */
export class WorkLimit {
  #steps = 0;

  async step(depth: number): Promise<void> {
    if (++this.#steps > mostSteps || depth > deepest) throw new Error("The page has no end");
    if (this.#steps % 1000 === 0) await nextTask();
  }
}

export class Drawing extends WorkLimit {
  readonly #definitions = svg("defs");
  readonly #pictures = new Map<string, Promise<string | undefined>>();
  #count = 0;

  /** The ID of a path that is defined once, however often it is used. */
  readonly outline = cached((path: string) => this.shared("path", { d: path }));

  /** The ID of content that is drawn only where it is referenced. */
  shared(name: string, attributes: Attributes, content: Child[] = []): string {
    const id = `d${this.#count++}`;
    this.#definitions.append(svg(name, { ...attributes, id }, content));
    return `#${id}`;
  }

  /** Defines a gradient, pattern, mask or clip path. Returns the value for the attribute that refers to it. */
  define(name: string, attributes: Attributes, content: Child[]): string {
    return `url(${this.shared(name, attributes, content)})`;
  }

  clip(outlines: Child[]): string {
    return this.define("clipPath", {}, outlines);
  }

  /** The ID of a picture, scaled to a square with sides of 1. */
  picture(key: string, read: () => Promise<Uint8Array | null | undefined>): Promise<string | undefined> {
    const add = async () => {
      const bytes = await read();
      const picture =
        bytes &&
        (await (isJbig2(bytes)
          ? faxes.call("draw", bytes.slice()).catch(() => null)
          : showablePicture(bytes)));
      if (!picture) return undefined;
      return this.shared("image", {
        href: await readAsUrl(picture),
        width: 1,
        height: 1,
        preserveAspectRatio: "none",
      });
    };
    const address = this.#pictures.get(key) ?? add();
    this.#pictures.set(key, address);
    return address;
  }

  finish({ width, height }: Size, content: Child[]): Blob {
    const frame = {
      width,
      height,
      viewBox: `0 0 ${width} ${height}`,
      "text-rendering": "geometricPrecision",
    };
    return svgFile(svg("svg", frame, [this.#definitions, ...content]));
  }
}

export function svgFile(root: Element): Blob {
  // A single control character would make the SVG invalid.
  const text = new XMLSerializer().serializeToString(root).replace(/[^\P{Cc}\t\n]|[\ufffe\uffff]/gu, " ");
  return new Blob([text], { type: "image/svg+xml" });
}

/** Converts CMYK values from 0 to 1 to RGB values from 0 to 255. */
export function fromInks([cyan = 0, magenta = 0, yellow = 0, black = 0]: number[]): number[] {
  return [cyan, magenta, yellow].map((ink) => Math.round(255 * (1 - ink) * (1 - black)));
}
