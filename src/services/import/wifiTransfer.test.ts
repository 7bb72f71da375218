/*
 * Runs the upload server over real HTTP and reads back the books that arrived. Each test starts
 * its own server, whose helper signs requests with the transfer code unless given another and
 * yields just the status. The server is aborted when the test ends, even after a failure.
 */
import { expect, it, onTestFinished } from "vitest";
import { files } from "@/device/storage/files";
import { startTransfer, uploadedBooks } from "./wifiTransfer";

async function start() {
  const running = new AbortController();
  onTestFinished(() => running.abort());
  const { address, code } = await startTransfer(running.signal, () => {});
  const send = async (method: string, path: string, body?: string, given = code, more = {}) => {
    const headers = { authorization: `Basic ${btoa(`veldo:${given}`)}`, ...more };
    return (await fetch(address + path, { method, body, headers })).status;
  };
  return { send, code, stop: () => running.abort() };
}

it("accepts books and manifests, serves no uploads, and ignores paths in manifests", async () => {
  const { send, code, stop } = await start();
  // Only the first entry can yield a book: b.txt is never uploaded, and ../index.html equals no
  // name in the folder's listing.
  const manifest = [
    { name: "One.txt", key: "a", extension: "txt" },
    { name: "Lost.txt", key: "b", extension: "txt" },
    { name: "Page", key: "../index", extension: "html" },
  ];
  expect(await send("PUT", "/dav/a.txt", "a book")).toBe(201);
  expect(await send("PUT", "/dav/a.json", JSON.stringify(manifest))).toBe(201);
  // This manifest cannot be parsed, so uploadedBooks reads it as an empty list and One.txt still
  // comes through.
  expect(await send("PUT", "/dav/b.json", "{")).toBe(201);
  const refused = [
    await send("PUT", "/dav/a.txt", "another"),
    await send("PUT", "/dav/a.exe", "a program"),
    await send("PUT", "/dav/..%2findex.html", "a page"),
    await send("PUT", "/dav/c.txt", "a book", code, { origin: "http://elsewhere.example" }),
    await send("GET", "/dav/a.txt"),
    await send("DELETE", "/dav/a.txt"),
    await send("GET", "/nodep.html"),
  ];
  expect(refused).toEqual([409, 415, 415, 403, 404, 404, 404]);
  const books = await uploadedBooks();
  expect(books.map(({ name }) => name)).toEqual(["One.txt"]);
  expect(await files.readText(books[0]?.path ?? "")).toBe("a book");

  stop();
  // The abort need not take effect at once, so this polls until fetch rejects.
  await expect.poll(() => send("GET", "/").catch(() => "closed")).toBe("closed");
});

it("stops answering after too many wrong codes", async () => {
  const { send } = await start();
  // Ten wrong codes use up the allowance: even the right one then gets 429.
  for (let guess = 0; guess < 10; guess++)
    expect(await send("PUT", "/dav/a.txt", "a", `GUESS${guess}`)).toBe(401);
  expect(await send("PUT", "/dav/a.txt", "a")).toBe(429);
});
