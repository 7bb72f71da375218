/*
 * Feeds the app's storage and network layers input that is too large, and expects an error or a
 * skipped entry instead of exhausted memory or disk. Each test gets a host of its own, started and
 * entered before the test imports the module that it checks. What reaches the module is small or
 * cheap to make, and only grows when it is read or unpacked. The tests also look at what remains
 * afterwards: files in the folder, open connections.
 */
import { readdirSync, truncateSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { Readable } from "node:stream";
import { buffer } from "node:stream/consumers";
import { afterEach, beforeEach, expect, it, onTestFinished } from "vitest";
import { ZipFile } from "yazl";
import { startFlood } from "../test/servers/flood";
import { endTestHost, enterHost, startTestHost, type TestHost } from "../test/testHost";

let host: TestHost;
beforeEach(async () => {
  host = await startTestHost();
  await enterHost(host);
});
afterEach(() => endTestHost(host));

const below = (...names: string[]) => join(host.dataFolder, ...names);

it("refuses to read a file at once that is larger than the memory, and still reads a part of it", async () => {
  const { files } = await import("../src/device/storage/files");
  writeFileSync(below("documents", "sync.json"), "{}");
  // Lengthens the file to 3 GiB, 3,221,225,472 bytes. The two written bytes stay at its start and
  // the rest reads as zeros, so nobody has to write that much.
  truncateSync(below("documents", "sync.json"), 3 * 2 ** 30);
  const path = "file:///documents/sync.json";
  await expect(files.readText(path)).rejects.toMatchObject({ code: "tooLarge" });
  expect(String(Buffer.from(await files.readBytes(path, 0, 2)))).toBe("{}");
});

it("takes no picture out of a small comic that would fill the disk", async () => {
  const { archives } = await import("../src/device/storage/archives");
  const comic = new ZipFile();
  async function* zeros(count: number) {
    for (let at = 0; at < count; at++) yield Buffer.alloc(1 << 20);
  }
  // 300 chunks of 1 MiB. Zeros compress so well that the comic itself stays small.
  comic.addReadStream(Readable.from(zeros(300)), "1.png");
  comic.addReadStream(Readable.from(zeros(3)), "2.png");
  comic.addReadStream(Readable.from(zeros(3)), "3.png");
  comic.end();
  const bytes = await buffer(comic.outputStream);
  // The third one claims to be smaller than it is.
  const entry = bytes.lastIndexOf("PK\x01\x02");
  // Entries follow the order in which they were added, so the last signature is that of 3.png. Its
  // unpacked size stands 24 bytes further on: 3,145,728 becomes 100.
  bytes.writeUInt32LE(100, entry + 24);
  writeFileSync(below("cache", "comic.cbz"), bytes);

  const wanted = [1, 2, 3].map((page) => ({ name: `${page}.png`, to: `file:///cache/pages/${page}.png` }));
  expect(await archives.extractAll("file:///cache/comic.cbz", wanted)).toEqual(["2.png"]);
  for (const { name, to } of [wanted[0], wanted[2]].filter((one) => one !== undefined))
    await expect(archives.extract("file:///cache/comic.cbz", name, to)).rejects.toThrow();
  // A refused page may not leave a partial file behind either.
  expect(readdirSync(below("cache", "pages"))).toEqual(["2.png"]);
});

it("gives up an answer that unpacks without an end", async () => {
  const { request } = await import("../src/device/network/http");
  const flood = await startFlood();
  onTestFinished(flood.stop);
  const reply = await request({ url: flood.url });
  await expect(reply.text()).rejects.toMatchObject({ code: "tooLarge" });
  await expect.poll(flood.open).toBe(0);
});
