// The RTF syntax: groups in braces, control words with an optional number, and text as bytes in some code page.

import { claim } from "../memory";

export interface Word {
  name: string;
  value?: number;
}

export interface Group {
  /** Its first control word, which specifies its type. */
  name: string;
  /** Marked with `\*`: readers skip it if they don't know it. */
  isOptional: boolean;
  items: Item[];
}

/** Bytes are text; binary data is in a group with the name `bin`. */
export type Item = Word | Group | Uint8Array;

export const isGroup = (item: Item): item is Group => "items" in item;
export const isText = (item: Item): item is Uint8Array => item instanceof Uint8Array;

const [open, close, backslash, quote, minus, space, newline, carriageReturn] = [..."{}\\'- \n\r"].map(
  (sign) => sign.charCodeAt(0),
);
const deepest = 400;

const isLetter = (byte = 0) => (byte | 32) >= 97 && (byte | 32) <= 122;
const isDigit = (byte = 0) => byte >= 48 && byte <= 57;

/** The value of a hexadecimal digit; -1 for any other byte. */
export function hexDigit(byte = 0): number {
  return isDigit(byte) ? byte - 48 : (byte | 32) >= 97 && (byte | 32) <= 102 ? (byte | 32) - 87 : -1;
}

/** Unclosed groups end with the file, and surplus closing braces are ignored. */
export function parseGroups(source: Uint8Array): Group {
  const root: Group = { name: "rtf", isOptional: false, items: [] };
  const outer: Group[] = [];
  let group = root;
  let tooDeep = 0;
  // A single buffer for all text, without its escapes.
  const text = new Uint8Array(source.length);
  let [textStart, textEnd] = [0, 0];
  const words = new Map<string, Word>();

  function flush(): void {
    if (textEnd === textStart) return;
    claim(100);
    group.items.push(text.subarray(textStart, textEnd));
    textStart = textEnd;
  }

  function addWord(name: string, value?: number): void {
    flush();
    if (!group.items.length) group.name = name;
    // Cached, since most files repeat a few control words.
    const key = value === undefined ? name : name + value;
    const word = words.get(key) ?? { name, value };
    words.set(key, word);
    claim(8);
    group.items.push(word);
  }

  for (let at = source.indexOf(open ?? 0) + 1; at < source.length; ) {
    const byte = source[at++] ?? 0;
    if (byte === open) {
      flush();
      claim(100);
      if (outer.length >= deepest) tooDeep++;
      else {
        const inner: Group = { name: "", isOptional: false, items: [] };
        group.items.push(inner);
        outer.push(group);
        group = inner;
      }
    } else if (byte === close) {
      flush();
      if (tooDeep) tooDeep--;
      else if (outer.length) group = outer.pop() ?? root;
      else if (!source.subarray(at, at + 200).includes(backslash ?? 0)) break;
    } else if (byte !== backslash) {
      if (byte && byte !== newline && byte !== carriageReturn) text[textEnd++] = byte;
    } else if (isLetter(source[at])) {
      let name = "";
      while (isLetter(source[at]) && name.length < 32) name += String.fromCharCode(source[at++] ?? 0);
      const isNegative = source[at] === minus && isDigit(source[at + 1]);
      if (isNegative) at++;
      let value: number | undefined;
      while (isDigit(source[at])) value = (value ?? 0) * 10 + (source[at++] ?? 0) - 48;
      if (source[at] === space) at++;
      if (name === "bin") {
        flush();
        const end = at + (isNegative ? 0 : (value ?? 0));
        group.items.push({ name, isOptional: true, items: [source.subarray(at, end)] });
        at = end;
      } else addWord(name, value && isNegative ? -value : value);
    } else {
      const sign = source[at++] ?? 0;
      if (sign === quote) {
        const [high, low] = [hexDigit(source[at]), hexDigit(source[at + 1])];
        if (high < 0 || low < 0) continue;
        text[textEnd++] = high * 16 + low;
        at += 2;
      } else if (sign === open || sign === close || sign === backslash) text[textEnd++] = sign;
      else if (sign === newline || sign === carriageReturn) addWord("par");
      else if (sign === 42) group.isOptional ||= !group.items.length;
      else addWord(String.fromCharCode(sign));
    }
  }
  flush();
  return root;
}

export function groupsIn(group: Group | undefined, name?: string): Group[] {
  return group?.items.filter(isGroup).filter((each) => name === undefined || each.name === name) ?? [];
}

export function wordIn(group: Group | undefined, name: string): Word | undefined {
  return group?.items.find((item): item is Word => !isText(item) && !isGroup(item) && item.name === name);
}

/** The outermost groups with these names at any depth. */
export function findGroups(group: Group, names: string[]): Group[] {
  return groupsIn(group).flatMap((each) => (names.includes(each.name) ? [each] : findGroups(each, names)));
}
