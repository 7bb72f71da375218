// The translations of an open book: from the chapter's cache, and what that lacks from the account server.

import { isRateLimitedResult } from "@/kit/text/textAnalysis";
import { dig, textAt } from "@/kit/util/dig";
import { turns } from "@/kit/util/inTurn";
import { getBatchTrans } from "@/services/account/readerApi";
import { readCache, writeCache } from "./cacheFile";

/** By language, then by source text. */
type Cache = Map<string, Map<string, string>>;

const CHECK_PAUSE = 1_000;

export class BookTranslation {
  #checkedAt = 0;
  #memo: { key: string; cache: Cache } | null = null;
  /** One batch at a time: the next finds what this one has brought. */
  readonly #inTurn = turns();

  /**
   * In how many milliseconds the page may be asked for its texts; null when that is planned already. The last page of a
   * quick run of turns is the one that is read, so it is put off and not left out.
   */
  planCheck(now = Date.now()): number | null {
    if (this.#checkedAt > now) return null;
    this.#checkedAt = Math.max(now, this.#checkedAt + CHECK_PAUSE);
    return this.#checkedAt - now;
  }

  /** One for each text, or none. `key` names book and chapter. */
  translate(key: string, texts: readonly string[], target: string): Promise<string[] | null> {
    return this.#inTurn(async () => {
      if (this.#memo?.key !== key) this.#memo = { key, cache: await loadTransCache(key) };
      const { cache } = this.#memo;
      const known = cache.get(target) ?? new Map<string, string>();
      const missing = texts.filter((text) => !known.has(text));
      const reply = missing.length > 0 ? await getBatchTrans(missing, "Automatic", target) : undefined;
      const arrived = new Map(missing.map((text, at) => [text, reply?.data?.texts[at]]));
      for (const [text, result] of arrived) {
        if (result !== undefined && !isRateLimitedResult(result)) known.set(text, result);
      }
      if (reply?.data) await saveTransCache(key, cache.set(target, known));
      const results = texts.flatMap((text) => known.get(text) ?? arrived.get(text) ?? []);
      return results.length === texts.length ? results : null;
    });
  }
}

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
