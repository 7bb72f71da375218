// Cuts text into pieces that can be spoken one by one, and finds spoken pieces again on a page.
// Lengths count UTF-16 code units.

// A run without a terminator, with the terminator and the quote that may follow it.
const rawPiece = /[^。！？!?….;；]+[。！？!?….;；]?["'“”‘’]?/g;
const afterCutMark = /(?<=[,，;；:：、…])/;
const letterOrNumber = /[\p{L}\p{N}]/u;

/** The cap on a piece's length is by default 50 for mostly Chinese, Japanese or Korean text, else 150. */
export function splitSentences(text: string, maxLength = isCJKText(text) ? 50 : 150): string[] {
  const pieces = text.match(rawPiece) ?? [text];
  return pieces
    .map((piece) => piece.trim())
    .filter(Boolean)
    .flatMap((piece) => splitLongSentence(piece, maxLength))
    .filter((piece) => letterOrNumber.test(piece));
}

/** Packs a long sentence's clauses into chunks. A clause is never cut, however long it is. */
function splitLongSentence(sentence: string, maxLength: number): string[] {
  if (sentence.length <= maxLength) return [sentence];
  const clauses = sentence
    .split(afterCutMark)
    .map((clause) => clause.trim())
    .filter(Boolean);
  if (clauses.length < 2) return [sentence];
  return pack(clauses, "", maxLength);
}

function pack(parts: readonly string[], joint: string, maxLength: number): string[] {
  const chunks: string[] = [];
  let chunk = "";
  for (const part of parts) {
    const longer = chunk ? chunk + joint + part : part;
    if (longer.length <= maxLength) {
      chunk = longer;
    } else {
      if (chunk) chunks.push(chunk);
      chunk = part;
    }
  }
  if (chunk) chunks.push(chunk);
  return chunks;
}

export function isCJKText(text: string): boolean {
  const count = text.match(/[\u3000-\u9FFF\uAC00-\uD7AF\uF900-\uFAFF]/g)?.length ?? 0;
  return count / text.length > 0.3;
}

/** Joins short strings with blanks; a string of the full length or more stays alone. */
export function mergeStringsByLength(strings: readonly string[] | undefined, maxLength: number): string[] {
  const merged: string[] = [];
  let short: string[] = [];
  for (const string of strings ?? []) {
    if (string.length < maxLength) {
      short.push(string);
    } else {
      merged.push(...pack(short, " ", maxLength), string);
      short = [];
    }
  }
  return [...merged, ...pack(short, " ", maxLength)];
}

/**
 * Looks for the targets one after another, each behind the one before, and passes over those that are
 * missing. The answer is the place of the last one found, or -1.
 */
export function findLastMatchIndex(list: readonly string[], targets: readonly string[]): number {
  const trimmed = list.map((element) => element.trim());
  let last = -1;
  for (const target of targets) {
    const found = trimmed.indexOf(target.trim(), last + 1);
    if (found >= 0) last = found;
  }
  return last;
}

/**
 * Whether the queue's sentence at `index` is the last one of the page. `isRoleQueue`: the queue was cut by
 * the server into the speeches of several voices, so its sentences differ from the page's.
 */
export function isLastOfPage(
  index: number,
  queue: readonly { text: string }[],
  pageSentences: readonly string[],
  isRoleQueue: boolean,
): boolean {
  const last = pageSentences.at(-1);
  if (last === undefined) return true;
  if (!isRoleQueue) {
    return (
      findLastMatchIndex(
        queue.map((item) => item.text),
        pageSentences,
      ) === index
    );
  }
  const spoken = queue[index]?.text;
  if (spoken === undefined) return false;
  return /[“"]/.test(last) ? last.endsWith(spoken) : last === spoken;
}
