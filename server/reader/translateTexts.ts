// Many short texts translated at once. Models leave some out, merge others, or stop before the end: the texts are
// numbered, each translation counts that came, and the model is asked again for the rest.

import * as v from "valibot";
import { jsonOf } from "../base/api";
import type { Settings } from "../base/settings";
import { askForObject, unusable } from "./languageModel";

const ROUNDS = 3;
/** Milliseconds after which the translations so far are returned instead of asking again for the missing ones. */
const PATIENCE = 40_000;

export interface Translations {
  /** In the order of the texts; null where there is no translation. */
  texts: (string | null)[];
  /** The English name of what they are translated from; empty when the model did not say. */
  language: string;
}

export async function translateTexts(
  settings: Settings,
  { texts, from, to }: { texts: readonly string[]; from: string; to: string },
  gone: AbortSignal,
): Promise<Translations> {
  const task = `Translate each numbered text${from} into ${to}, as {"language": the English name of the language that they
    are written in, "texts": {"1": its translation, and so on with the same numbers}}.`;
  const found = new Map<string, string>();
  let language = "";
  const late = Date.now() + PATIENCE;
  for (let round = 0; round < ROUNDS && Date.now() < late; round++) {
    const numbers = texts.map((_, at) => `${at + 1}`).filter((number) => !found.has(number));
    if (numbers.length === 0) break;
    const input = { texts: Object.fromEntries(numbers.map((number) => [number, texts[Number(number) - 1]])) };
    const answer = await askForObject(settings, { task, input }, gone).catch((error) => {
      if (found.size === 0) throw error;
      return "";
    });
    for (const [name, text] of [...fieldsOf(answer), ...listIn(answer, numbers)]) {
      if (name === "language") language ||= text;
      else if (numbers.includes(name) && text.trim()) found.set(name, text);
    }
  }
  if (found.size === 0 && texts.length > 0) throw unusable();
  return { texts: texts.map((_, at) => found.get(`${at + 1}`) ?? null), language };
}

type Field = [name: string, text: string];

/** Every field with a text, also of an object that breaks off or holds a mistake. */
function fieldsOf(answer: string): Field[] {
  return [...answer.matchAll(/"(\w+)"\s*:\s*("(?:[^"\\]|\\.)*")/gs)].flatMap(([, name = "", quoted = ""]) => {
    // Models leave line breaks as they are.
    const text = jsonOf(quoted.replace(/\s+/g, " "));
    return typeof text === "string" ? [[name, text] satisfies Field] : [];
  });
}

const list = v.object({ texts: v.array(v.string()) });

/** Some models drop the numbers. Then only a list of the right length tells which is which. */
function listIn(answer: string, numbers: readonly string[]): Field[] {
  const read = v.safeParse(list, jsonOf(answer.slice(0, answer.lastIndexOf("}") + 1)));
  if (!read.success || read.output.texts.length !== numbers.length) return [];
  return numbers.map((number, at) => [number, read.output.texts[at] ?? ""]);
}
