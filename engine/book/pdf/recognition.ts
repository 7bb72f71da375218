// The text of scanned pages. The app recognises it page by page, and does not report failures.

import { BookError, post } from "../../host";
import { engineErrorTexts } from "../../protocol";
import { jointOf } from "./paragraphs";

const patience = 20_000;

export class Recognition {
  /** By page index. A late answer is used the next time the page is opened. */
  readonly texts = new Map<number, string>();
  readonly #asked = new Map<number, { answer: Promise<void>; resolve: () => void }>();

  constructor() {
    document.addEventListener("message", this.#hear);
  }

  close(): void {
    document.removeEventListener("message", this.#hear);
  }

  ask(index: number): Promise<void> {
    if (this.texts.has(index)) return Promise.resolve();
    const open = this.#asked.get(index);
    if (open) return open.answer;
    let resolve = () => {};
    const answer = new Promise<void>((settle, reject) => {
      resolve = settle;
      setTimeout(() => reject(new BookError(engineErrorTexts.noText)), patience);
    }).finally(() => this.#asked.delete(index));
    this.#asked.set(index, { answer, resolve });
    post({ event: "get-ocr-result", index });
    return answer;
  }

  readonly #hear = (message: Event): void => {
    if (!(message instanceof MessageEvent)) return;
    try {
      const { event, text, index } = JSON.parse(message.data);
      if (event !== "ocr-result" || typeof text !== "string") return;
      this.texts.set(Number(index), text);
      this.#asked.get(Number(index))?.resolve();
    } catch {
      // A message for somebody else.
    }
  };
}

/** Recognised text comes line by line or in whole paragraphs. Page numbers are removed. */
export function paragraphsIn(recognised: string): string[] {
  const lines = recognised
    .trim()
    .replace(/^\d{1,4}\s*\n|\n\s*\d{1,4}$/g, "")
    .split("\n")
    .map((line) => line.trim());
  const longest = lines.reduce((most, { length }) => Math.max(most, length), 0);
  const paragraphs: string[] = [];
  for (const [i, line] of lines.entries()) {
    if (!line) continue;
    const before = lines[i - 1] ?? "";
    const isFull = longest < 130 && before.length > 0.75 * longest;
    const open = before && (isFull || /^\p{Ll}/u.test(line)) ? paragraphs.pop() : undefined;
    if (open === undefined) {
      paragraphs.push(line);
      continue;
    }
    const joint = jointOf(before, line, recognised);
    paragraphs.push((joint === "divided" ? open.slice(0, -1) : open + joint) + line);
  }
  return paragraphs;
}
