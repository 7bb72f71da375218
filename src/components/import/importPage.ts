// The reader engine at work behind the add-book sheet: it gets a file's address and answers with what the file says of
// itself. A page that does not get ready, or does not answer, ends with a failure and not with a wait.

import { type BookInfo, engineErrorTexts } from "@engine/protocol";
import type { AddBookConfig } from "@/stores/managerStore";

export interface ImportPageHost {
  injectJavaScript: (script: string) => void;
  /** Loads a fresh page. The larger one can do all that the other can, and is slower to come. */
  load: (isLarge: boolean) => void;
}

export type FoundInfo = Partial<Record<keyof BookInfo | "isIncomplete", unknown>>;

const READY_TIME = 30_000;
/** Beyond the engine's own limit, which gives a better message. */
const ANSWER_TIME = 90_000;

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
  /** Did not come within their time. The next book waits once more, and then no other does. */
  private readonly missed: string[] = [];
  private waiting: { events: readonly string[]; done: (message: Message) => void } | null = null;

  constructor(
    private readonly host: ImportPageHost,
    private isLarge: boolean,
  ) {}

  /** Each page starts with nothing: the script has to come again. */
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
   * What the engine found in the file. Rejects with a text key that says why it found nothing. `stage` gives the file's
   * address; it is asked when the page is there, since the server that is still starting has none and empties its folder.
   */
  async readBook(request: AddBookConfig, stage: () => Promise<string>): Promise<FoundInfo> {
    const isLarge = needsLargePage(request);
    if (isLarge && !this.isLarge) this.load(true);
    await this.getReady("script-loaded");
    if (isLarge) await this.getReady("pdf-js-ready");
    this.host.injectJavaScript(importScript(request, await stage()));
    const answer = await this.wait(["metadata", "error"], ANSWER_TIME);
    const { bookInfo, isIncomplete } = answer;
    if (answer.event === "metadata" && bookInfo) return { ...bookInfo, isIncomplete };
    throw new Error(answer.message || engineErrorTexts.damaged);
  }

  private async getReady(event: string): Promise<void> {
    if (this.arrived.has(event)) return;
    if (this.missed.filter((missed) => missed === event).length > 1) throw timeout();
    await this.wait([event], READY_TIME).catch((error) => {
      this.missed.push(event);
      throw error;
    });
  }

  private wait(events: readonly string[], time: number): Promise<Message> {
    return new Promise((resolve, reject) => {
      const timer = setTimeout(() => {
        this.waiting = null;
        // A late answer must not count for the next book.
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
  // A JSON text is a script's literal, whatever a file name holds.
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
