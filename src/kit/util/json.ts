import { breathe } from "./inSlices";

const CHARACTERS_AT_ONCE = 200_000;
const OBJECT_ENDS = '},"';

/** Undefined for what is no JSON. */
export function parseJson(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}

/**
 * The same for the text of a large object, between whose members the screen is drawn. It is cut where a member that is
 * an object seems to end. Inside a text or deeper down, what stands before the cut would not parse.
 */
export async function parseInSlices(text: string): Promise<unknown> {
  const members: Record<string, unknown> = Object.create(null);
  for (let [at, start] = [0, ""]; ; start = "{") {
    const end = text.indexOf(OBJECT_ENDS, at + CHARACTERS_AT_ONCE) + 1;
    const piece = parseJson(end > 0 ? `${start}${text.slice(at, end)}}` : start + text.slice(at));
    if (typeof piece !== "object" || piece === null || Array.isArray(piece)) return parseJson(text);
    Object.assign(members, piece);
    if (end === 0) return members;
    at = end + 1;
    await breathe();
  }
}
