// The formats of paragraphs and characters. Each begins with a bit mask that specifies which values follow.

import { dataOf, Fields, type Maybe } from "./records";

const paragraphFields = [
  ["bulletFlags", 0xf],
  ["bulletSign", 0x80],
  ["bulletFont", 0x10],
  ["bulletSize", 0x40],
  ["bulletColor", 0x20],
  ["align", 0x800],
  ["lineSpacing", 0x1000],
  ["before", 0x2000],
  ["after", 0x4000],
  ["margin", 0x100],
  ["firstMargin", 0x400],
  ["unused", 0x8000],
  ["tabs", 0x100000],
  ["unused", 0x10000],
  ["unused", 0xe0000],
  ["direction", 0x200000],
] as const;

const letterFields = [
  ["style", 0xffff],
  ["font", 0x10000],
  ["unused", 0x200000],
  ["unused", 0x400000],
  ["symbolFont", 0x800000],
  ["size", 0x20000],
  ["color", 0x40000],
  ["raise", 0x80000],
] as const;

/** Boolean properties share a value. For each of them, the mask specifies whether it is set here. */
const switches = {
  bulletFlags: ["hasBullet", "hasBulletFont", "hasBulletColor", "hasBulletSize"],
  style: ["bold", "italic", "underline"],
} as const;

type Field = (typeof paragraphFields | typeof letterFields)[number];
export type Format = Partial<Record<Field[0] | (typeof switches)[keyof typeof switches][number], number>>;

function read(fields: Fields, table: readonly Field[]): Format {
  const mask = fields.long();
  const format: Format = {};
  for (const [name, bits] of table) {
    if (!(mask & bits)) continue;
    const value = /color/i.test(name) ? fields.long() : fields.short();
    format[name] = value;
    if (name === "tabs") fields.at += 4 * (value & 0xffff);
    if (name !== "bulletFlags" && name !== "style") continue;
    for (const [bit, key] of switches[name].entries())
      if (mask & (1 << bit)) format[key] = (value >> bit) & 1;
  }
  return format;
}

export interface Stretch {
  end: number;
  level: number;
  format: Format;
}

/** The formats along a text. They include the final paragraph mark, which is not part of the text. */
export function stretchesIn(record: Maybe, length: number): { paragraphs: Stretch[]; letters: Stretch[] } {
  const fields = new Fields(dataOf(record));
  const list = (table: readonly Field[]) => {
    const found: Stretch[] = [];
    for (let end = 0; end <= length && !fields.isAtEnd; ) {
      end += fields.long() >>> 0;
      const level = table === paragraphFields ? Math.min(4, fields.short() & 0xffff) : 0;
      found.push({ end, level, format: read(fields, table) });
    }
    return found;
  };
  return { paragraphs: list(paragraphFields), letters: list(letterFields) };
}

/** From this one on, the text types are variants of title and body. */
export const firstVariant = 5;

/** A master's formats for one text type, by level. */
export function levelsIn(record: Maybe): Format[] {
  const fields = new Fields(dataOf(record));
  return Array.from({ length: Math.min(5, fields.short()) }, () => {
    if ((record?.instance ?? 0) >= firstVariant) fields.short();
    return { ...read(fields, paragraphFields), ...read(fields, letterFields) };
  });
}

/** The text's own margins, by level. */
export function marginsIn(ruler: Maybe): Format[] {
  const fields = new Fields(dataOf(ruler));
  const mask = fields.long();
  const optional = (bit: number) => (mask & bit ? fields.short() : undefined);
  optional(2);
  optional(1);
  const tabs = optional(4) ?? 0;
  fields.at += 4 * (tabs & 0xffff);
  return [0, 1, 2, 3, 4].map((level) => ({
    margin: optional(8 << level),
    firstMargin: optional(0x100 << level),
  }));
}

const countings = (
  "alphaLcPeriod alphaUcPeriod arabicParenR arabicPeriod romanLcParenBoth romanLcParenR romanLcPeriod romanUcPeriod " +
  "alphaLcParenBoth alphaLcParenR alphaUcParenBoth alphaUcParenR arabicParenBoth arabicPlain romanUcParenBoth romanUcParenR"
).split(" ");

/** Numbered lists were added in PowerPoint 2000, in a separate list to which the character formats refer. */
export function numberingsIn(record: Maybe): ({ mark: string; startAt: number } | undefined)[] {
  const found = [];
  for (const fields = new Fields(dataOf(record)); !fields.isAtEnd && found.length < 16; ) {
    const mask = fields.long();
    if (mask & 0x800000) fields.short();
    const isNumbered = mask & 0x2000000 && fields.short();
    const [counting = 3, startAt = 1] = mask & 0x1000000 ? [fields.short(), fields.short()] : [];
    found.push(isNumbered ? { mark: countings[counting] ?? "arabicPeriod", startAt } : undefined);
    if (fields.long() & 0x100000) fields.long();
    const special = fields.long();
    for (const bit of [1, 2, 4, 0x40]) if (special & bit) fields.short();
    if (special & 0x20) fields.long();
  }
  return found;
}
