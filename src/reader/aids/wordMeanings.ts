// Finds difficult words in an open book and their meanings: from the chapter's cache and, for new texts, from the
// account server.

import type { NearbyTexts, WordDefinition } from "@engine/protocol";
import { dig, listAt, textAt } from "@/kit/util/dig";
import { createQueue } from "@/kit/util/serialQueue";
import { getWordDefinitions } from "@/services/account/readerApi";
import { readCache, writeCache } from "./cacheFile";

/** The results for one learner's level and language. */
interface Findings {
  /** The texts that have been analysed, with or without a result. */
  texts: Set<string>;
  meanings: Map<string, string>;
}

export interface Learner {
  level: string;
  /** The language of the texts. */
  language: "zh" | "ja" | "en";
  /** The language of the explanations, as an interface language code. */
  to: string;
}

export class WordMeanings {
  isUnsupportedReported = false;
  #hasFailed = false;
  #memo: { key: string; findings: Findings } | null = null;
  readonly #inTurn = createQueue();

  /** `left` aborts the requests when the book is left. */
  constructor(private readonly left: AbortSignal) {}

  /**
   * Returns all known words of the chapter. Asks the server about all new `texts` as soon as one of those that are read
   * `soon` is new. `chapter` identifies the book, too.
   */
  find(
    chapter: string,
    { soon, texts }: NearbyTexts,
    { level, language, to }: Learner,
  ): Promise<WordDefinition[]> {
    return this.#inTurn(async () => {
      const learner = `${level} ${to}`;
      const key = `${chapter} ${learner}`;
      if (this.#memo?.key !== key) this.#memo = { key, findings: await load(chapter, learner) };
      const { findings } = this.#memo;
      const isNew = (text: string) => !findings.texts.has(text);
      if (soon.some(isNew)) {
        const missing = texts.filter(isNew);
        const reply = await getWordDefinitions(missing, level, language, to, this.#hasFailed, this.left);
        this.#hasFailed = !reply?.data;
        if (reply?.data) {
          for (const text of missing) findings.texts.add(text);
          for (const { word, meanings } of reply.data.results) {
            const meaning = meanings[to] ?? meanings.en;
            if (meaning) findings.meanings.set(word, meaning);
          }
          await save(chapter, learner, findings);
        }
      }
      return [...findings.meanings].map(([word, meaning]) => ({ word, meanings: { [to]: meaning } }));
    });
  }
}

async function load(chapter: string, learner: string): Promise<Findings> {
  const stored = dig(await readCache("words", chapter), learner);
  const meanings = dig(stored, "meanings") ?? {};
  return {
    texts: new Set(listAt(stored, "texts").filter((text) => typeof text === "string")),
    meanings: new Map(Object.keys(meanings).map((word) => [word, textAt(meanings, word)])),
  };
}

async function save(chapter: string, learner: string, { texts, meanings }: Findings): Promise<void> {
  const found = { texts: [...texts], meanings: Object.fromEntries(meanings) };
  await writeCache("words", chapter, { ...Object(await readCache("words", chapter)), [learner]: found });
}
