// The meanings of hard words in an open book: from the chapter's cache, and for texts that it lacks from the account server.

import type { NearbyTexts, WordDefinition } from "@engine/protocol";
import { dig, listAt, textAt } from "@/kit/util/dig";
import { turns } from "@/kit/util/inTurn";
import { getWordDefinitions } from "@/services/account/readerApi";
import { readCache, writeCache } from "./cacheFile";

/** What was found at one level, in one language. */
interface Findings {
  /** Those that have been looked through, also without finding a word. */
  texts: Set<string>;
  meanings: Map<string, string>;
}

export interface Learner {
  level: string;
  /** Of the texts. */
  language: "zh" | "ja" | "en";
  /** In which the words are explained: a code of the interface's languages. */
  to: string;
}

export class WordMeanings {
  isUnsupportedTold = false;
  #hasFailed = false;
  #memo: { key: string; findings: Findings } | null = null;
  readonly #inTurn = turns();

  /**
   * All that are known of the chapter, with those on the pages that are read now: when one of their texts is new, all new ones
   * are asked for. `chapter` names it and its book.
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
        const reply = await getWordDefinitions(missing, level, language, to, this.#hasFailed);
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
