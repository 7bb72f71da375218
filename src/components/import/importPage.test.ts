/*
 * Drives `ImportPage` without a web view: a fake host records injected scripts and page loads, and
 * `say` plays the page's part by sending messages. Fake timers make the long timeouts pass at
 * once. The tests depend on the order of messages and time, because a reply counts only while the
 * page is waiting for that event.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { AddBookConfig } from "@/stores/managerStore";
import { ImportPage } from "./importPage";

const book = (extension: string, bookName = `a.${extension}`): AddBookConfig => {
  return { bookName, extension, md5: "5", size: 3, path: "file:///cache/a", parserRegex: "" };
};

let scripts: string[];
let loads: boolean[];
let page: ImportPage;
const say = (message: object) => page.onMessage(JSON.stringify(message));

beforeEach(() => {
  vi.useFakeTimers();
  scripts = [];
  loads = [];
  const host = {
    injectJavaScript: (script: string) => scripts.push(script),
    load: (isLarge: boolean) => loads.push(isLarge),
  };
  page = new ImportPage(host, false);
});
afterEach(() => vi.useRealTimers());

test("a file's name reaches the engine unchanged", async () => {
  // Holds what could break out of a script's string: quotes, a backslash, line breaks including
  // U+2028, a closing script tag and a template placeholder.
  const name = `"quoted" \\ 'name'\n\u2028</script>\${1}.epub`;
  const answer = page.readBook(book("epub", name), async () => "http://127.0.0.1/dav/5.epub");
  say({ event: "script-loaded" });
  // Advancing by zero lets pending promises continue, so that the URL is awaited and the script
  // injected.
  await vi.advanceTimersByTimeAsync(0);

  const heard: unknown[] = [];
  const engine = { BookHelper: { addMobileBook: (...values: unknown[]) => heard.push(...values) } };
  new Function("window", "Pavrik", scripts[0] ?? "")({ ReactNativeWebView: { postMessage() {} } }, engine);
  expect(heard).toEqual(["http://127.0.0.1/dav/5.epub", name, "epub", "5", 3, "file:///cache/a", ""]);

  say({ event: "metadata", bookInfo: { name: "A" } });
  await expect(answer).resolves.toEqual({ name: "A" });
});

test("a book without a reply times out, and its late reply is not used for the next book", async () => {
  // Said before the book is read: the event is remembered, so `readBook` does not wait for it.
  say({ event: "script-loaded" });
  const silent = expect(page.readBook(book("epub"), async () => "1")).rejects.toThrow(
    "The book is taking too long to open",
  );
  await vi.advanceTimersByTimeAsync(100_000);
  await silent;
  // The 90-second reply timeout has reloaded the page in the same small version.
  expect(loads).toEqual([false]);

  const next = page.readBook(book("epub"), async () => "2");
  // Arrives while the next book still waits for "script-loaded", so it matches no awaited event
  // and is dropped.
  say({ event: "metadata", bookInfo: { name: "late" } });
  say({ event: "script-loaded" });
  await vi.advanceTimersByTimeAsync(0);
  say({ event: "error", message: "This book is damaged and can't be read" });
  await expect(next).rejects.toThrow("This book is damaged and can't be read");
});

test("a book after a silent one waits until the busy process lets the new page load", async () => {
  say({ event: "script-loaded" });
  const silent = expect(page.readBook(book("md"), async () => "1")).rejects.toThrow();
  await vi.advanceTimersByTimeAsync(90_000);
  await silent;

  const next = page.readBook(book("epub"), async () => "2");
  // Handles a rejection early, in case it comes while time advances and before the expectation
  // below is attached.
  next.catch(() => {});
  // Longer than the usual 30 seconds for loading, but within the 300 allowed after a silent book.
  await vi.advanceTimersByTimeAsync(200_000);
  say({ event: "script-loaded" });
  await vi.advanceTimersByTimeAsync(0);
  say({ event: "metadata", bookInfo: { name: "B" } });
  await expect(next).resolves.toEqual({ name: "B" });
});

test("a page that never loads delays only two books, not every book of the import", async () => {
  // The first two books each use up the 30-second wait. With two misses noted, the others fail
  // without any time passing.
  for (const time of [30_000, 30_000, 0, 0]) {
    const reading = expect(page.readBook(book("txt"), async () => "")).rejects.toThrow();
    await vi.advanceTimersByTimeAsync(time);
    await reading;
  }
});

test("a PDF uses the page with the PDF library, and waits for it to load", async () => {
  say({ event: "script-loaded" });
  void page.readBook(book("PDF"), async () => "").catch(() => {});
  // The loaded page is the small one, so the upper-case extension must still cause a reload as the
  // large one. That also forgets the earlier "script-loaded".
  expect(loads).toEqual([true]);
  say({ event: "script-loaded" });
  await vi.advanceTimersByTimeAsync(0);
  // The engine's script alone is not enough for a PDF; nothing is injected until the library
  // reports too.
  expect(scripts).toHaveLength(0);
  say({ event: "pdf-js-ready" });
  await vi.advanceTimersByTimeAsync(0);
  expect(scripts).toHaveLength(1);
});
