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
  /** The user wants it also when the book is in that language already. */
  isTargetMeant = false;
  /** The user is being asked for another. */
  isTargetAsked = false;
  #checkedAt = 0;
  #hasFailed = false;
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

  /**
   * One for each text, null where there is none. The whole is null when the texts are in that language already. `key` names
   * book and chapter.
   */
  translate(key: string, texts: readonly string[], target: string): Promise<(string | null)[] | null> {
    return this.#inTurn(async () => {
      if (this.#memo?.key !== key) this.#memo = { key, cache: await loadTransCache(key) };
      const { cache } = this.#memo;
      const known = cache.get(target) ?? new Map<string, string>();
      const missing = texts.filter((text) => !known.has(text));
      const reply =
        missing.length > 0 ? await getBatchTrans(missing, "Automatic", target, this.#hasFailed) : undefined;
      if (missing.length > 0) this.#hasFailed = !reply?.data;
      if (!this.isTargetMeant && isSameLanguage(reply?.data?.language, target)) return null;
      const arrived = new Map(missing.map((text, at) => [text, reply?.data?.texts[at]]));
      for (const [text, result] of arrived) {
        if (result && !isRateLimitedResult(result)) known.set(text, result);
      }
      if (reply?.data) await saveTransCache(key, cache.set(target, known));
      return texts.map((text) => known.get(text) ?? arrived.get(text) ?? null);
    });
  }
}

/** Chinese without more may be either of the two. */
function isSameLanguage(name = "", target: string): boolean {
  return name !== "" && (target.includes(name) || name.includes(target));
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
