import { yieldToScreen } from "./inSlices";

const SLICE_LENGTH = 200_000;
const OBJECT_ENDS = '},"';

/** Returns undefined for invalid JSON. */
export function parseJson(text: string): unknown {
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
