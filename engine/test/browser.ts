// Drives the real pages in Chromium as the app does: the page is loaded, the engine's script is added to it, and every
// command is an injected function that posts its result or error.

import { createServer, type Server } from "node:http";
import type { AddressInfo } from "node:net";
import type { Browser, Page } from "playwright-core";
import { launchChromium } from "../../test/chromium";
import { partOf } from "../bench/serve.mjs";
import type { BookOpenOptions, EngineMessage, LocationLike, Rendition } from "../protocol";
import { engineFiles } from "./buildOnce";
import { defaultOptions, startLocation } from "./options";

/**
 * The open second shape admits events that the protocol does not list, so comparing the event's
 * name is not enough to narrow a message to its protocol type.
 */
export type Message = EngineMessage | { event: string; [field: string]: unknown };

export { defaultOptions, startLocation };

/** One browser and one server for each test file. */
export class Lab {
  /**
   * Open tabs, oldest first.
   */
  readonly #tabs: Page[] = [];

  private constructor(
    readonly browser: Browser,
    readonly server: Server,
    readonly url: string,
    readonly files: Map<string, Uint8Array | string>,
    /** Number of bytes sent so far, by path. */
    readonly served: Map<string, number>,
  ) {}

  static async start(): Promise<Lab> {
    const files = await engineFiles();
    const served = new Map<string, number>();
    const server = createServer((request, response) => {
      // Query and escapes are removed, so that the path equals the key that stage() sets:
      // "/dav/a%20b.cbr?t=1" finds "/dav/a b.cbr".
      const path = decodeURIComponent((request.url ?? "").split("?")[0] ?? "");
      const content = files.get(path);
      const type = path.endsWith(".html") ? "text/html" : path.endsWith(".js") ? "text/javascript" : "";
      const part = partOf(content, request.headers.range);
      // Adds up over repeated and partial requests and is not reset when a file is staged again,
      // so a test that checks the sum needs a file name of its own.
      served.set(path, (served.get(path) ?? 0) + (part.content?.length ?? 0));
      response.writeHead(path === "/favicon.ico" ? 204 : part.status, {
        ...part.headers,
        "Cache-Control": "no-store",
        ...(type && { "Content-Type": `${type}; charset=utf-8` }),
      });
      response.end(part.content);
    });
    // Port 0 lets the system choose a free port, which is known only once the server listens. Test
    // files can therefore run side by side.
    await new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve));
    const port = (server.address() as AddressInfo).port;
    const browser = await launchChromium();
    return new Lab(browser, server, `http://127.0.0.1:${port}`, files, served);
  }

  /** Makes a book available on the server and returns its URL. */
  stage(name: string, bytes: Uint8Array): string {
    // The server reads this same map on every request, so the file is available at once, and a
    // second file of the same name replaces the first.
    this.files.set(`/dav/${name}`, bytes);
    return `${this.url}/dav/${encodeURIComponent(name)}`;
  }

  async openPage({ width = 400, height = 800, query = "", page = "nodep.html" } = {}): Promise<Reading> {
    const tab = await this.browser.newPage({ viewport: { width, height } });
    // Tabs of earlier tests only cost time.
    this.#tabs.push(tab);
    // Opening a third tab closes the first, so a Reading can be used until two more pages have
    // been opened.
    if (this.#tabs.length > 2) await this.#tabs.shift()?.close();
    return Reading.load(tab, `${this.url}/${page}${query}`, this.url);
  }

  async stop(): Promise<void> {
    await this.browser.close();
    this.server.close();
  }
}

/** Runs in the page: waits until nothing scrolls and all commands are done, even on a slow machine. */
async function atRest(): Promise<void> {
  // The function is sent to the page as source text, so its helpers must be defined inside it and
  // it can use nothing else from this module.
  const wait = (time: number) => new Promise((resolve) => setTimeout(resolve, time));
  const places = () =>
    [...document.querySelectorAll("iframe")].map((frame) => frame.contentWindow?.scrollY).join();
  // One frame at the top gives "0", which differs from the initial "", so at least one pause of 50
  // ms follows before positions are compared. Without frames the loop ends at once, and 20 rounds
  // limit it to about a second.
  for (let before = "", i = 0; before !== places() && i < 20; i++) {
    before = places();
    await wait(50);
  }
  // Without a rendition the first entry is undefined and the race ends immediately; otherwise it
  // waits at most five seconds.
  await Promise.race([window.rendition?.getProgress?.(), wait(5000)]);
}

type Operation = keyof Rendition;

/** A page with the engine, from the app's point of view. */
export class Reading {
  /**
   * Grows for the life of the page. Reading moves the index #read forward and removes nothing, so
   * an error text can still list every event.
   */
  readonly messages: Message[] = [];
  #waiting: (() => void)[] = [];
  #read = 0;

  private constructor(readonly page: Page) {}

  static async load(page: Page, address: string, server: string): Promise<Reading> {
    const reading = new Reading(page);
    // The listeners, the exposed function and the init script must be in place before goto, or
    // messages posted during loading would be lost.
    page.on("console", (line) => {
      if (line.type() === "error" || process.env.ENGINE_LOG) console.log("[page]", line.text());
    });
    page.on("pageerror", (error) => console.log("[page error]", error.message));
    await page.exposeFunction("postToApp", (text: string) => {
      reading.messages.push(JSON.parse(text));
      // splice empties the list before the callbacks run. A waiter that finds nothing suitable
      // registers anew for the next message.
      for (const wake of reading.#waiting.splice(0)) wake();
    });
    await page.addInitScript(
      "window.ReactNativeWebView = { postMessage: (text) => window.postToApp(text) };",
    );
    await page.goto(address);
    await page.evaluate(`new Promise((resolve, reject) => {
      const script = document.createElement("script");
      script.src = "${server}/dav/lib/pavrik/pavrik-test.min.js?t=" + Date.now();
      script.onload = () => { ReactNativeWebView.postMessage('{"event":"script-loaded"}'); resolve(); };
      script.onerror = reject;
      document.head.append(script);
    })`);
    // Messages before this one count as read too, so a caller can wait only for events that come
    // later.
    await reading.next("script-loaded");
    return reading;
  }

  /** The next message with this name that has not been returned before. */
  async next<E extends Message["event"]>(
    event: E,
    time = 45_000,
  ): Promise<Extract<EngineMessage, { event: E }>> {
    // One deadline for the whole wait: messages of other kinds do not extend it.
    const end = Date.now() + time;
    for (;;) {
      while (this.#read < this.messages.length) {
        // Messages passed over are consumed as well. After a, b, c, waiting for b leaves only c,
        // so events must be awaited in the order in which they are posted.
        const message = this.messages[this.#read++];
        if (message?.event === event) return message as Extract<EngineMessage, { event: E }>;
        // An engine error ends the wait at once instead of letting it run into the time limit,
        // unless "error" is the event awaited.
        if (message?.event === "error") throw new Error(JSON.stringify(message));
      }
      const left = end - Date.now();
      if (left <= 0)
        throw new Error(`No "${event}" among ${this.messages.map((message) => message.event).join(", ")}`);
      // Nothing is awaited between the search above and this registration, so no message can slip
      // in unnoticed. If the timer fires first, the callback stays in the list, and its later call
      // has no effect.
      await new Promise<void>((resolve) => {
        const timer = setTimeout(resolve, left);
        this.#waiting.push(() => {
          clearTimeout(timer);
          resolve();
        });
      });
    }
  }

  /** All messages, after a pause in which the page can post more. */
  async settled(time = 150): Promise<Message[]> {
    await this.page.waitForTimeout(time);
    await this.page.evaluate(atRest).catch(() => undefined);
    // Errors are returned here like other messages, whereas next() throws them.
    const rest = this.messages.slice(this.#read);
    this.#read = this.messages.length;
    return rest;
  }

  /** Calls an operation of the page object and returns its result. */
  call<O extends Operation>(
    operation: O,
    ...args: Parameters<Rendition[O]>
  ): Promise<Awaited<ReturnType<Rendition[O]>>> {
    // JSON has no undefined, so it is written as a word to keep later arguments in their
    // positions: ("a", undefined, 2) becomes "a",undefined,2.
    const list = args.map((argument) => JSON.stringify(argument) ?? "undefined").join(",");
    return this.page.evaluate(`(async () => rendition.${operation}(${list}))()`);
  }

  /** Opens a book as the app does, up to the first page. */
  async open(
    url: string,
    options: Partial<BookOpenOptions> = {},
    location: LocationLike = startLocation,
    css = "",
  ) {
    const all = { ...defaultOptions, ...options };
    // With void the evaluation does not wait for the helper's result; the messages awaited below
    // tell how far the book is.
    await this.page.evaluate(
      `void Pavrik.BookHelper.initMobileBook(${JSON.stringify(url)}, ${JSON.stringify(all)})`,
    );
    const book = await this.next("book-inited");
    await this.call("setStyle", css);
    await this.call("goToPosition", JSON.stringify(location));
    // Must be awaited before "page-changed", since waiting for the later event would consume this
    // one.
    const content = await this.next("content-loaded");
    const place = await this.next("page-changed");
    return { book, content, place };
  }

  /**
   * Takes the first unread "page-changed", so one left over from an earlier command would be
   * mistaken for the result of this turn.
   */
  async turn(operation: "next" | "prev") {
    await this.call(operation);
    return this.next("page-changed");
  }

  /** The visible text: everything in the shown frame that is inside the window. */
  visibleText(): Promise<string> {
    return this.page.evaluate(() => {
      const frame = [...document.querySelectorAll("iframe")].find(
        (each) => each.style.visibility === "visible",
      );
      const doc = frame?.contentDocument;
      if (!doc || !frame) return "";
      const walker = doc.createTreeWalker(doc.body, NodeFilter.SHOW_TEXT);
      const range = doc.createRange();
      let text = "";
      for (let node = walker.nextNode(); node; node = walker.nextNode()) {
        const { parentElement } = node;
        if (!parentElement || getComputedStyle(parentElement).visibility !== "visible") continue;
        range.selectNodeContents(node);
        // Rectangles are relative to the frame's own window. A text node wholly outside it is
        // skipped here without measuring its words.
        const whole = range.getBoundingClientRect();
        if (
          whole.right < 0 ||
          whole.left > frame.clientWidth ||
          whole.bottom < 0 ||
          whole.top > frame.clientHeight
        )
          continue;
        // A word is judged by its first character, so one that is broken across two pages belongs
        // to the page on which it begins.
        for (const word of (node.nodeValue ?? "").matchAll(/\S+/g)) {
          range.setStart(node, word.index);
          range.setEnd(node, word.index + 1);
          const rect = range.getClientRects()[0];
          // One pixel of tolerance on each side absorbs fractions of pixels; characters without
          // width do not count.
          if (
            rect?.width &&
            rect.left >= -1 &&
            rect.right <= frame.clientWidth + 1 &&
            rect.top >= -1 &&
            rect.bottom <= frame.clientHeight + 1
          ) {
            text += `${word[0]} `;
          }
        }
      }
      return text.trim();
    });
  }
}
