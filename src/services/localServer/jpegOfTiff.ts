// Draws TIFF pictures, which few systems can show. It takes seconds, and a damaged file can take any time and memory:
// a page of the local server that nobody sees does the work.

import type { TiffMessage } from "@engine/protocol";
import { lendFile } from "@/device/network/localServer";
import { askPage } from "@/device/pages/hiddenPages";
import { cacheDirectory, files } from "@/device/storage/files";
import { createKey } from "@/kit/records/recordKey";
import { base64ToArrayBuffer } from "@/kit/util/base64";
import { serverStarted } from "./websiteServer";

/** Longer than the page's own limit. */
const PATIENCE = 40_000;

/** Answers the first picture of the file as a JPEG. */
export async function jpegOfTiff(tiff: Uint8Array): Promise<Uint8Array<ArrayBuffer>> {
  // The last read comic opens while the app is still starting.
  await serverStarted;
  const copy = files.join(cacheDirectory, "temp", `${createKey()}.tif`);
  try {
    await files.write(copy, tiff.slice());
    const { server, url } = await lendFile(copy);
    const script = `drawTiff(${JSON.stringify(url)})`;
    const answer: TiffMessage = JSON.parse(await askPage(`${server}/tiff.html`, script, PATIENCE));
    if ("error" in answer) throw new Error(answer.error);
    return new Uint8Array(base64ToArrayBuffer(answer.url.slice(answer.url.indexOf(",") + 1)));
  } finally {
    await files.remove(copy);
  }
}
