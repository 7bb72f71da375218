// The colours of a picture, as hex texts.

import { files } from "../storage/files";

export interface ImageColors {
  average: string;
  /** The colour that most of the picture has. */
  dominant: string;
}

/** A small copy tells as much as the whole picture. */
const SIDE = 64;

/** Null when nothing of the picture can be seen. Rejects when it is no picture. */
export async function colorsOfImage(path: string): Promise<ImageColors | null> {
  const image = new Image();
  image.src = files.pageAddress(path);
  await image.decode();
  const canvas = new OffscreenCanvas(SIDE, SIDE);
  const context = canvas.getContext("2d");
  if (!context) throw new Error("This device cannot draw");
  context.drawImage(image, 0, 0, SIDE, SIDE);
  return colorsOfPixels(context.getImageData(0, 0, SIDE, SIDE).data);
}

interface Share {
  count: number;
  sums: [red: number, green: number, blue: number];
}

function colorsOfPixels(pixels: Uint8ClampedArray): ImageColors | null {
  const all: Share = { count: 0, sums: [0, 0, 0] };
  // Colours that differ by little count as one.
  const groups = new Map<number, Share>();
  for (let at = 0; at < pixels.length; at += 4) {
    const [red = 0, green = 0, blue = 0, alpha = 0] = pixels.subarray(at, at + 4);
    if (alpha < 128) continue;
    const name = ((red >> 5) << 6) | ((green >> 5) << 3) | (blue >> 5);
    const group = groups.get(name) ?? { count: 0, sums: [0, 0, 0] };
    groups.set(name, group);
    for (const share of [all, group]) {
      share.count += 1;
      share.sums = [share.sums[0] + red, share.sums[1] + green, share.sums[2] + blue];
    }
  }
  const [largest] = [...groups.values()].sort((a, b) => b.count - a.count);
  return largest ? { average: hexOf(all), dominant: hexOf(largest) } : null;
}

function hexOf({ count, sums }: Share): string {
  return `#${sums
    .map((sum) =>
      Math.round(sum / count)
        .toString(16)
        .padStart(2, "0"),
    )
    .join("")}`;
}
