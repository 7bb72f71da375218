/*
 * Streams an archive with a first entry above 4 GiB and a tiny second one, then has the device's
 * archive code read it. The second entry therefore starts beyond 2 ** 32, so both a size and an
 * offset need zip64 fields.
 */
import { open, truncate, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { afterEach, expect, it } from "vitest";
import { endTestHost, enterHost, startTestHost, type TestHost } from "../test/testHost";
import { zipped } from "./zipped";

let host: TestHost;
afterEach(() => endTestHost(host));

it("writes archives whose files and offsets need more than four bytes", async () => {
  host = await startTestHost();
  await enterHost(host);
  const { archives } = await import("../src/device/storage/archives");
  const inCache = (name: string) => join(host.dataFolder, "cache", name);
  // Cut to four bytes, this size would read as 5.
  const size = 2 ** 32 + 5;
  await writeFile(inCache("empty"), "");
  await truncate(inCache("empty"), size);
  await writeFile(inCache("text"), "words");
  const source = { mtime: new Date(), compress: false };
  const sources = [
    { ...source, name: "huge.pdf", path: inCache("empty"), size },
    { ...source, name: "last.txt", path: inCache("text"), size: 5 },
  ];

  // The zeros are skipped, so the archive takes no room on the disk either.
  const archive = await open(inCache("huge.zip"), "w");
  let position = 0;
  for await (const piece of zipped(sources, () => {})) {
    // Headers, the directory and "words" are short enough to be written, as are the last 5 zeros
    // after 4096 full chunks. Position also advances over skipped pieces, which keeps later
    // offsets right.
    if (piece.length < 1_000) await archive.write(piece, 0, piece.length, position);
    position += piece.length;
  }
  await archive.close();

  const listed = await archives.list("file:///cache/huge.zip");
  expect(listed).toEqual(sources.map(({ name, size }) => ({ name, size })));
  await archives.extract("file:///cache/huge.zip", "last.txt", "file:///cache/copy");
  const { files } = await import("../src/device/storage/files");
  expect(await files.readText("file:///cache/copy")).toBe("words");
}, 60_000);
