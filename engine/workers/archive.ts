// Lists and unpacks the archive of a comic.

import { SevenZipArchive } from "../book/comic/sevenZip";
import { serve } from "./serve";

let archive: SevenZipArchive;

export const jobs = serve({
  async open(url: string, size: number, isGzip: boolean): Promise<void> {
    archive = await SevenZipArchive.open(url, size, isGzip);
  },

  list: () => archive.list(),

  async read(name: string): Promise<Blob | null> {
    let found: Blob | null = null;
    await archive.unpack([name], (file) => {
      found ??= file;
    });
    return found;
  },

  /** Sends every file down a channel as soon as it is unpacked, and null after the last. */
  async readAll(channelName: string): Promise<void> {
    const channel = new BroadcastChannel(channelName);
    await archive.unpack([], (file) => channel.postMessage(file));
    channel.postMessage(null);
    channel.close();
  },
});
