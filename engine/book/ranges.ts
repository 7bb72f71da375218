// Range requests to the local server, for formats whose files are too large for the memory.

import { BookError } from "../host";
import { engineErrorTexts } from "../protocol";

export interface FilePart {
  bytes: Uint8Array;
  /** Size of the whole file. */
  size: number;
}

export function fetchStart(url: string, signal?: AbortSignal): Promise<FilePart> {
  return fetchRange(url, 0, 65_536, signal);
}

/**
 * The bytes in [start, end), as far as the file has them. Without `end`, a negative
 * `start` counts from the end of the file.
 */
export async function fetchRange(
  url: string,
  start: number,
  end: number | undefined,
  signal?: AbortSignal,
): Promise<FilePart> {
  try {
    const range = end === undefined ? start : `${start}-${end - 1}`;
    // With the HTTP cache, requests for the same file would be queued.
    const response = await fetch(url, { signal, cache: "no-store", headers: { Range: `bytes=${range}` } });
    if (response.status === 416) return { bytes: new Uint8Array(), size: 0 };
    if (!response.ok) throw new Error(`The server answers ${response.status}`);
    const bytes = new Uint8Array(await response.arrayBuffer());
    // A server may ignore the range and send the whole file.
    if (response.status !== 206) return { bytes: bytes.slice(start, end), size: bytes.length };
    return { bytes, size: Number(response.headers.get("Content-Range")?.split("/")[1]) };
  } catch (error) {
    throw new BookError(engineErrorTexts.notFound, error);
  }
}
