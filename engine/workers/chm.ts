// Unpacks the files of a CHM, one at a time.

import { Container } from "../book/chm/container";
import { serve } from "./serve";

let container: Container | undefined;

export const jobs = serve({
  open(bytes: Uint8Array) {
    container = new Container(bytes);
  },
  list: () => ({
    sizes: new Map([...(container?.entries ?? [])].map(([path, { size }]) => [path, size])),
    language: container?.language ?? 0,
  }),
  read: (path: string) => container?.read(path) ?? null,
});
