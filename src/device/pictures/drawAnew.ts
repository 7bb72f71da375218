// Pictures from outside that the app's window must not decode: it would stand still meanwhile, for seconds or for good.
// They are drawn in a frame that has a process of its own, and ends if it takes too long.

import type { PictureAnswer, PictureRequest } from "@engine/protocol";
import { lendFile } from "../network/localServer";
import { files } from "../storage/files";

const LOAD_TIMEOUT = 30_000;
/** No scan of a page needs as many. */
const MOST_BYTES = 100_000_000;

/** So many pixels fit into the memory, which takes 4 bytes for each. */
export const mostReadable: number = 250_000_000;

/** The picture cannot be drawn, now or later. */
export class UnreadablePicture extends Error {}

/**
 * Writes a copy of a picture that every window can show. It has at most so many pixels, and is never enlarged. Gives up
 * after `patience` milliseconds.
 */
export async function drawAnew(
  path: string,
  to: string,
  mostPixels: number,
  patience: number,
): Promise<void> {
  const reply = await fetch(files.pageAddress(path));
  if (!reply.ok) throw new Error(`The picture cannot be read: ${reply.status}`);
  if (Number(reply.headers.get("content-length")) > MOST_BYTES) {
    void reply.body?.cancel();
    throw new UnreadablePicture("The picture's file is too large");
  }
  const request = { picture: await reply.arrayBuffer(), mostPixels };
  const drawn = await ask(await drawingPage(path), request, patience);
  await files.write(to, new Uint8Array(drawn));
}

/** Covers are on the screen before the local server runs, which has the page. */
async function drawingPage(path: string): Promise<string> {
  for (let left = 60; ; left--) {
    try {
      return `${(await lendFile(path)).server}/picture.html`;
    } catch (error) {
      if (left === 0) throw error;
      await new Promise((resolve) => setTimeout(resolve, 500));
    }
  }
}

async function ask(page: string, request: PictureRequest, patience: number): Promise<ArrayBuffer> {
  const frame = Object.assign(document.createElement("iframe"), { src: page, hidden: true });
  // Without an origin of its own the frame gets a process that no book is read in.
  frame.setAttribute("sandbox", "allow-scripts");
  const stop = new AbortController();
  let timer: ReturnType<typeof setTimeout> | undefined;
  try {
    return await new Promise((resolve, reject) => {
      const hear = ({ source, data }: MessageEvent<PictureAnswer>) => {
        if (source !== frame.contentWindow) return;
        if (data.drawn) resolve(data.drawn);
        else if (data.problem) reject(new UnreadablePicture(data.problem));
      };
      window.addEventListener("message", hear, { signal: stop.signal });
      timer = setTimeout(() => reject(new Error("The page for pictures cannot be had")), LOAD_TIMEOUT);
      frame.onload = () => {
        clearTimeout(timer);
        timer = setTimeout(() => reject(new UnreadablePicture("The picture takes too long")), patience);
        frame.contentWindow?.postMessage(request, "*", [request.picture]);
      };
      document.body.append(frame);
    });
  } finally {
    clearTimeout(timer);
    stop.abort();
    frame.remove();
  }
}
