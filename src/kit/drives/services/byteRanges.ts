// Transfers of files in byte ranges.

import { files } from "@/device/storage/files";
import { type DownloadTarget, DriveError } from "../driveClient";
import type { DriveHttp } from "../driveHttp";

const RANGE_SIZE = 5 * 2 ** 20;

export interface ByteRange {
  offset: number;
  length: number;
}

export const byteRangesOf = (size: number, most: number): ByteRange[] =>
  Array.from({ length: Math.ceil(size / most) }, (_, at) => ({
    offset: at * most,
    length: Math.min(most, size - at * most),
  }));

/** As HTTP writes it in headers: from the first byte to the last, inclusive. */
export const rangeTextOf = ({ offset, length }: ByteRange): string => `${offset}-${offset + length - 1}`;

export const wrongSize = () => new DriveError("other", "Downloaded file size does not match expected size.");

export interface RangedFile {
  url: string;
  size: number;
  headers?: Record<string, string>;
  /** How many ranges are requested in parallel. */
  workers?: number;
}

/** Each range is downloaded to a file of its own, then appended to the target. At most one is in memory. */
export async function downloadInRanges(
  http: DriveHttp,
  { url, size, headers, workers = 1 }: RangedFile,
  target: DownloadTarget,
): Promise<void> {
  const parts = byteRangesOf(size, RANGE_SIZE).map((range, at) => ({
    ...range,
    path: `${target.path}.part${at}`,
    done: 0,
  }));
  async function fetchPart(part: (typeof parts)[number]): Promise<void> {
    const onProgress = (bytes: number) => {
      part.done = Math.min(bytes, part.length);
      target.onProgress(parts.reduce((sum, { done }) => sum + done, 0));
    };
    const wanted = { url, headers: { ...headers, Range: `bytes=${rangeTextOf(part)}` } };
    const reply = await http.download(wanted, { path: part.path, onProgress });
    // If a longer file has replaced this one, its beginning must not pass for the whole.
    const total = Number(/\/(\d+)$/.exec(reply.headers["content-range"] ?? "")?.[1] ?? size);
    if (total !== size) throw wrongSize();
  }

  const fetches: Promise<void>[] = [];
  await files.write(target.path, "");
  try {
    for (const [at, part] of parts.entries()) {
      fetches.push(...parts.slice(fetches.length, at + workers).map(fetchPart));
      // Another fetch may fail while this one is awaited.
      void Promise.allSettled(fetches.slice(at));
      await fetches[at];
      if ((await files.info(part.path)).size !== part.length) throw wrongSize();
      await files.append(target.path, new Uint8Array(await files.readBytes(part.path)));
      await files.remove(part.path);
    }
  } catch (error) {
    await Promise.allSettled(fetches);
    await files.removeAll(parts.map(({ path }) => path));
    throw error;
  }
}
