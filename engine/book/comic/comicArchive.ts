// The files of a comic's archive, unpacked on demand.

import { unlessAway } from "../../host";
import type { jobs } from "../../workers/archive";
import { startWorker } from "../../workers/start";
import type { BookFile } from "../book";
import type { Entry, Listing } from "./sevenZip";

export interface ComicArchive extends Listing {
  /** Null if the entry can't be read. */
  read(entry: Entry): Promise<Blob | null>;
  close(): void;
}

export async function openComicArchive({ url, size, bytes }: BookFile): Promise<ComicArchive> {
  const isGzip = bytes[0] === 0x1f && bytes[1] === 0x8b;
  const work = startWorker<typeof jobs>("archive", {
    timeLimit: 600_000,
    prepare: (call) => call("open", url, size, isGzip),
  });
  const listing = await work.call("list").catch((error) => {
    work.end();
    throw error;
  });

  let isClosed = false;
  let pass: Pass | undefined;
  const read = async (entry: Entry) => {
    if (isClosed) return null;
    // A name in an unknown encoding can't be passed back to the program.
    const isNamed = !listing.isSolid && !/[\ufffd\ue000-\uf8ff]/.test(entry.name);
    if (isNamed && !pass) return work.call("read", entry.name).catch(unlessAway(() => null));
    pass ??= new Pass(listing.entries, (channel) => work.call("readAll", channel));
    return pass.files.get(entry)?.file ?? null;
  };
  const close = () => {
    isClosed = true;
    work.end();
  };
  return { ...listing, read, close };
}

/**
 * Unpacks the whole archive once. The files are kept as blobs, which the browser moves to the disk if there are many.
 */
class Pass {
  readonly files = new Map<Entry, { file: Promise<Blob | null>; resolve: (file: Blob | null) => void }>();

  constructor(entries: Entry[], start: (channel: string) => Promise<void>) {
    for (const entry of entries) {
      let resolve: (file: Blob | null) => void = () => {};
      const file = new Promise<Blob | null>((settle) => {
        resolve = settle;
      });
      this.files.set(entry, { file, resolve });
    }
    const channel = new BroadcastChannel(`archive-${Math.random()}`);
    const open = [...entries];
    const end = () => {
      for (const entry of open.splice(0)) this.files.get(entry)?.resolve(null);
      channel.close();
    };
    channel.onmessage = ({ data }: MessageEvent<Blob | null>) => {
      if (!data) return end();
      // Files arrive in their stored order, but empty and damaged ones are skipped.
      const passed = open.splice(0, open.findIndex(({ size }) => size === data.size) + 1);
      for (const entry of passed) this.files.get(entry)?.resolve(entry === passed.at(-1) ? data : null);
    };
    start(channel.name).catch(end);
  }
}
