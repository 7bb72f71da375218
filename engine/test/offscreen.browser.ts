// The import page and a reader in the background are outside the window, where frames get no animation frames, no
// resize observations and only few timers. As in the app, the page is in a frame of another origin.

import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { afterAll, beforeAll, expect, it } from "vitest";
import { defaultOptions, Lab } from "./browser";
import { makeEpub, numberedText } from "./makeEpub";

let lab: Lab;
/**
 * This blank page only holds the frame. It has a port of its own, which is enough to make it
 * another origin than the lab's page inside it.
 */
const outer = createServer((_, response) => {
  response.writeHead(200, { "Content-Type": "text/html" });
  response.end("<!doctype html><body>");
});

beforeAll(async () => {
  lab = await Lab.start();
  // Port 0 lets the system choose a free one. The test reads it from `address()`, which gives it
  // only once the server is listening.
  await new Promise<void>((resolve) => outer.listen(0, "127.0.0.1", resolve));
});
afterAll(async () => {
  outer.close();
  await lab.stop();
});

it("opens, turns and moves while nobody sees it", async () => {
  const chapters = ["a", "b", "c"].map((letter) => ({
    name: `${letter}.xhtml`,
    body: numberedText(12, letter),
  }));
  const url = lab.stage("hidden.epub", makeEpub({ chapters }));
  const page = await lab.browser.newPage({ viewport: { width: 800, height: 600 } });
  await page.goto(`http://localhost:${(outer.address() as AddressInfo).port}/`);
  await page.evaluate((source) => {
    const frame = document.createElement("iframe");
    frame.src = source;
    // The frame keeps a real size, so pages can be laid out, but lies far outside the window.
    frame.style.cssText = "position:absolute;left:-10000px;width:400px;height:800px";
    document.body.append(frame);
  }, `${lab.url}/nodep.html`);
  const frame = await page.waitForSelector("iframe").then((element) => element.contentFrame());
  if (!frame) throw new Error("The page has no frame");
  await frame.waitForLoadState();
  // This function runs inside the frame and can't see the test's variables, so everything it needs
  // is passed in as strings.
  const events = await frame.evaluate(
    async ([script, book, options]) => {
      const heard: string[] = [];
      let wake = () => {};
      // The bridge has to exist before the book is opened, or its first messages would have
      // nowhere to go.
      Object.assign(window, {
        ReactNativeWebView: {
          postMessage: (text: string) => {
            heard.push(JSON.parse(text).event);
            wake();
          },
        },
      });
      // `count` is the total since the start, not the number still to come, so an event that
      // arrived before the wait is not missed. Each message wakes the loop to count again, which
      // needs no timer.
      const until = async (count: number, event: string) => {
        while (heard.filter((each) => each === event).length < count)
          await new Promise<void>((resolve) => (wake = resolve));
      };
      const element = document.createElement("script");
      element.src = script ?? "";
      document.head.append(element);
      await new Promise((resolve) => element.addEventListener("load", resolve));
      window.Pavrik.BookHelper.initMobileBook(book ?? "", JSON.parse(options ?? ""));
      await until(1, "book-inited");
      const { rendition } = window;
      rendition?.setStyle?.("p{line-height:1.5}");
      rendition?.goToPosition?.('{"chapterDocIndex":0,"count":0}');
      await until(1, "page-changed");
      // Opening gave the first `page-changed`. The eight turns wait for totals of 2 to 9, and the
      // jump to the third chapter for 10.
      for (let i = 0; i < 8; i++) {
        rendition?.next?.();
        await until(i + 2, "page-changed");
      }
      rendition?.goToChapterDocIndex?.(2);
      await until(10, "page-changed");
      return heard;
    },
    [
      `${lab.url}/dav/lib/pavrik/pavrik-test.min.js`,
      url,
      JSON.stringify({ ...defaultOptions, animation: "sliding" }),
    ],
  );
  // Exactly ten: a page reported twice would fail here.
  expect(events.filter((event) => event === "page-changed")).toHaveLength(10);
  await page.close();
});
