// Translates an open book: from the chapter's cache and, for the rest, by the account server.

import { isRateLimitedResult } from "@/kit/text/textAnalysis";
import { dig, textAt } from "@/kit/util/dig";
import { createQueue } from "@/kit/util/serialQueue";
import { getBatchTrans } from "@/services/account/readerApi";
import { readCache, writeCache } from "./cacheFile";

/** Translations by target language, then by source text. */
type Cache = Map<string, Map<string, string>>;

const CHECK_PAUSE = 1_000;

export class BookTranslation {
  /** The user was asked about the target language, since the book seems to be in it already. */
  isTargetConfirmed = false;
  /** The sheet that asks for another target language is open. */
  isAskingForTarget = false;
  #checkedAt = 0;
  #hasFailed = false;
  /** The languages that the book states, and that its texts were found to be in. */
  readonly #languages: Set<string>;
  #memo: { key: string; cache: Cache } | null = null;
  /** One batch at a time, so that the next one finds these results in the cache. */
  readonly #inTurn = createQueue();

  /**
   * `left` aborts the requests when the book is left. `language` is the English name of the language that the book
   * states, if it states one.
   */
  constructor(
    private readonly left: AbortSignal,
    language = "",
  ) {
    this.#languages = new Set([language]);
  }

  /**
   * Throttles the requests for the page's texts: returns the delay in milliseconds, or null if a request is planned
   * already. A request during a quick run of page turns is delayed, not dropped, because the last page is the one that
   * is read.
   */
  requestDelay(now = Date.now()): number | null {
    if (this.#checkedAt > now) return null;
    this.#checkedAt = Math.max(now, this.#checkedAt + CHECK_PAUSE);
    return this.#checkedAt - now;
  }

  /**
   * Returns a translation for each text, null where it failed or changes nothing; or null as a whole if the book is in
   * the target language already. `key` identifies the book and the chapter.
   */
  translate(key: string, texts: readonly string[], target: string): Promise<(string | null)[] | null> {
    return this.#inTurn(async () => {
      if (this.#memo?.key !== key) this.#memo = { key, cache: await loadTransCache(key) };
      const { cache } = this.#memo;
      const known = cache.get(target) ?? new Map<string, string>();
      const missing = texts.filter((text) => !known.has(text));
      const reply =
        missing.length > 0
          ? await getBatchTrans(missing, "Automatic", target, this.#hasFailed, this.left)
          : undefined;
      if (missing.length > 0) this.#hasFailed = !reply?.data;
      const language = reply?.data?.language;
      if (language) this.#languages.add(language);
      // A single page may hold a motto or a letter in another language.
      const isInTarget = language && known.size === 0 && [...this.#languages].every(isSameLanguage(target));
      if (!this.isTargetConfirmed && isInTarget) return null;
      const arrived = new Map(missing.map((text, at) => [text, reply?.data?.texts[at]]));
      for (const [text, result] of arrived) {
        if (result && !isRateLimitedResult(result)) known.set(text, result);
      }
      if (reply?.data) await saveTransCache(key, cache.set(target, known));
      const resultOf = (text: string) => known.get(text) ?? arrived.get(text) ?? null;
      return texts.map((text) => (resultOf(text) === text ? null : resultOf(text)));
    });
  }
}

/** "Chinese" matches both "Simplified Chinese" and "Traditional Chinese", and an unknown language any. */
const isSameLanguage = (target: string) => (name: string) => target.includes(name) || name.includes(target);

async function loadTransCache(key: string): Promise<Cache> {
  const stored = await readCache("trans", key);
  const translationsIn = (language: unknown) =>
    Object.keys(language ?? {})
      .map((text) => [text, textAt(language, text)] as const)
      .filter(([, result]) => !isRateLimitedResult(result));
  return new Map(Object.keys(stored ?? {}).map((name) => [name, new Map(translationsIn(dig(stored, name)))]));
}

function saveTransCache(key: string, cache: Cache): Promise<void> {
  const languages = [...cache].map(([name, known]) => [name, Object.fromEntries(known)]);
  return writeCache("trans", key, Object.fromEntries(languages));
}
