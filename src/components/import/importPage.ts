// Runs the reader engine in a hidden page during an import: it receives a file's URL and returns the book's metadata.
// If the page does not load or respond, the call fails after a timeout.

import { type BookInfo, engineErrorTexts } from "@engine/protocol";
import type { AddBookConfig } from "@/stores/managerStore";

export interface ImportPageHost {
  injectJavaScript: (script: string) => void;
  /** Loads the page anew. The large version supports all formats, but takes longer to load. */
  load: (isLarge: boolean) => void;
}

export type FoundInfo = Partial<Record<keyof BookInfo | "isIncomplete", unknown>>;

const LOAD_TIMEOUT = 30_000;
/** After a book without a reply: the new page may have to wait until the work on that book has ended. */
const RELOAD_TIMEOUT = 300_000;
/** Longer than the engine's own timeout, whose error message is more specific. */
const REPLY_TIMEOUT = 90_000;

const largePageFormats = ["pdf", "cbr", "cb7"];
export const needsLargePage = ({ extension }: AddBookConfig): boolean =>
  largePageFormats.includes(extension.toLowerCase());

interface Message {
  event?: string;
  bookInfo?: FoundInfo;
  isIncomplete?: boolean;
  message?: string;
  userAgent?: string;
}

export class ImportPage {
  userAgent = "";
  private readonly arrived = new Set<string>();
  /** Pages that did not load in time. The next book waits once more; after that, books fail at once. */
  private readonly missed: string[] = [];
  private isSilent = false;
  private waiting: { events: readonly string[]; done: (message: Message) => void } | null = null;

  constructor(
    private readonly host: ImportPageHost,
    private isLarge: boolean,
  ) {}

  /** Whether the engine is at work on a book. */
  get isReading(): boolean {
    return this.waiting?.events.includes("metadata") ?? false;
  }

  /** A newly loaded page does not have the engine's script yet. */
  onLoadStart(): void {
    this.arrived.clear();
  }

  onMessage(text: string): void {
    const message = parse(text);
    if (!message.event) return;
    if (message.event === "user-agent") this.userAgent = String(message.userAgent);
    this.arrived.add(message.event);
    if (this.waiting?.events.includes(message.event)) this.waiting.done(message);
  }

  /**
   * Returns what the engine has found in the file. Rejects with a text key that gives the reason. `stage` returns the
   * file's URL; it is called only when the page has loaded, because the local server has no URL before it has started,
   * and empties its folder then.
   */
  async readBook(request: AddBookConfig, stage: () => Promise<string>): Promise<FoundInfo> {
    const isLarge = needsLargePage(request);
    if (isLarge && !this.isLarge) this.load(true);
    await this.getReady("script-loaded");
    if (isLarge) await this.getReady("pdf-js-ready");
    this.host.injectJavaScript(importScript(request, await stage()));
    const answer = await this.wait(["metadata", "error"], REPLY_TIMEOUT).catch((error) => {
      this.isSilent = true;
      throw error;
    });
    const { bookInfo, isIncomplete } = answer;
    if (answer.event === "metadata" && bookInfo) return { ...bookInfo, isIncomplete };
    throw new Error(answer.message || engineErrorTexts.damaged);
  }

  private async getReady(event: string): Promise<void> {
    if (this.arrived.has(event)) return;
    if (this.missed.filter((missed) => missed === event).length > 1) throw timeout();
    const patience = this.isSilent ? RELOAD_TIMEOUT : LOAD_TIMEOUT;
    this.isSilent = false;
    await this.wait([event], patience).catch((error) => {
      this.missed.push(event);
      throw error;
    });
  }

  private wait(events: readonly string[], time: number): Promise<Message> {
    return new Promise((resolve, reject) => {
      const timer = setTimeout(() => {
        this.waiting = null;
        // Reloads the page, so that a late reply cannot be taken for the next book's.
        this.load(this.isLarge);
        reject(timeout());
      }, time);
      this.waiting = {
        events,
        done: (message) => {
          clearTimeout(timer);
          this.waiting = null;
          resolve(message);
        },
      };
    });
  }

  private load(isLarge: boolean): void {
    this.isLarge = isLarge;
    this.arrived.clear();
    this.host.load(isLarge);
  }
}

const timeout = (): Error => new Error(engineErrorTexts.timeout);

function parse(text: string): Message {
  try {
    return JSON.parse(text) ?? {};
  } catch {
    return {};
  }
}

function importScript(request: AddBookConfig, url: string): string {
  const { bookName, extension, md5, size, path, parserRegex } = request;
  const values = [url, bookName, extension, md5, Number(size), path, parserRegex];
  // JSON is valid JavaScript, so file names need no further escaping.
  return `(async () => {
    const tell = (message) => window.ReactNativeWebView.postMessage(JSON.stringify(message));
    tell({ event: "select" });
    try {
      await Pavrik.BookHelper.addMobileBook(${values.map((value) => JSON.stringify(value)).join(", ")});
    } catch (error) {
      tell({ event: "error", message: error.message });
    }
  })();
  true;`;
}
