import { yieldToScreen } from "./inSlices";

const SLICE_LENGTH = 200_000;
const OBJECT_ENDS = '},"';

/** Characters. A shorter text is parsed at once, whatever it holds. */
const LONG = 1_000_000;
const MOST_LEVELS = 1_000;

/** Returns undefined for invalid JSON, and for millions of lists within each other: they would take a minute. */
export function parseJson(text: string): unknown {
  if (text.length > LONG && isDeep(text)) return undefined;
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}

/**
 * Parses a large JSON object without blocking the app. The text is cut after members that seem to end with an object.
 * If a cut turns out to be inside a string or a nested object, the slice is invalid JSON, and the text is parsed as a
 * whole.
 */
export async function parseInSlices(text: string): Promise<unknown> {
  const members: Record<string, unknown> = Object.create(null);
  for (let [at, start] = [0, ""]; ; start = "{") {
    const end = text.indexOf(OBJECT_ENDS, at + SLICE_LENGTH) + 1;
    const piece = parseJson(end > 0 ? `${start}${text.slice(at, end)}}` : start + text.slice(at));
    if (typeof piece !== "object" || piece === null || Array.isArray(piece)) return parseJson(text);
    Object.assign(members, piece);
    if (end === 0) return members;
    at = end + 1;
    await yieldToScreen();
  }
}

function isDeep(text: string): boolean {
  let levels = 0;
  for (let at = 0; at < text.length && levels <= MOST_LEVELS; at++) {
    const sign = text[at];
    if (sign === '"') at = endOfString(text, at);
    else if (sign === "[" || sign === "{") levels++;
    else if (sign === "]" || sign === "}") levels--;
  }
  return levels > MOST_LEVELS;
}

function endOfString(text: string, start: number): number {
  for (let end = text.indexOf('"', start + 1); end > 0; end = text.indexOf('"', end + 1)) {
    let before = end;
    while (text[before - 1] === "\\") before--;
    if ((end - before) % 2 === 0) return end;
  }
  return text.length;
}
