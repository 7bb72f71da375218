// The script of `tiff.html`, a page that nobody sees: it draws a comic's TIFF page, which few systems can show.

import "../polyfills";
import { readAsUrl } from "../book/cover";
import type { TiffMessage } from "../protocol";
import type { jobs } from "../workers/pictures";
import { startWorker } from "../workers/start";

const painter = startWorker<typeof jobs>("pictures");

async function draw(url: string): Promise<TiffMessage> {
  try {
    const file = await (await fetch(url)).arrayBuffer();
    return { url: await readAsUrl(await painter.call("drawPage", new Uint8Array(file))) };
  } catch (error) {
    return { error: String(error) };
  }
}

Object.assign(window, {
  drawTiff: async (url: string) => window.ReactNativeWebView?.postMessage(JSON.stringify(await draw(url))),
});
