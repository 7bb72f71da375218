// Draws a picture of unknown origin anew: smaller, and in a kind that a window shows without effort. Its page stands in a
// frame without an origin, for which browsers start a process of its own. So a picture that never gets ready holds up
// nothing else, and ends with the frame.

import { drawSmaller, drawSvg, withType } from "../book/cover";
import type { PictureAnswer, PictureRequest } from "../protocol";

async function drawAnew({ picture, mostPixels }: PictureRequest): Promise<string> {
  const typed = await withType(new Blob([picture]));
  if (typed.type === "image/svg+xml")
    return drawSvg(await typed.text(), Math.min(3000, 1.2 * Math.sqrt(mostPixels)));
  return drawSmaller(typed, (size) => Math.sqrt(mostPixels / (size.width * size.height)));
}

addEventListener("message", async ({ data, source, origin }: MessageEvent<Partial<PictureRequest>>) => {
  const { picture, mostPixels } = data;
  if (source !== parent || !picture || !mostPixels) return;
  const tell = (answer: PictureAnswer) => parent.postMessage(answer, origin);
  try {
    const drawn = await fetch(await drawAnew({ picture, mostPixels }));
    tell({ drawn: await drawn.arrayBuffer() });
  } catch (error) {
    tell({ problem: String(error) });
  }
});
