// The synchronous key-value store. Every item is a text; an item that holds a JSON object can also be read and changed
// entry by entry, and its text is built only when somebody asks for it. Reads come from memory; large items come there
// after the first screen, or when somebody asks for them.

import {
  fetchStoredEntries,
  fetchStoredItem,
  saveChange,
  sendChange,
  storedEntry,
  storedItem,
  storedItems,
} from "./changes";

export type { StoredEntry } from "../host/hostProtocol";

type Entries = Record<string, string>;

const stored = storedItems();
const texts: Record<string, string> = Object.assign(Object.create(null), stored.texts);
/** Still as the device gave them, until somebody asks: the first screen needs neither the journal nor most of the others. */
const objects: Record<string, Entries | string> = Object.assign(Object.create(null), stored.objects);

/** Still with the device. Nothing of them has changed since the start: a change brings them here first. */
const late = new Map(Object.entries(stored.late));

export const keyValue = {
  getText(name: string): string | undefined {
    bring(name);
    const entries = entriesOf(name);
    if (texts[name] === undefined && entries) return textOf(entries);
    return texts[name];
  },

  setText(name: string, text: string): void {
    late.delete(name);
    delete objects[name];
    texts[name] = text;
    sendChange({ kind: "text", name, text });
  },

  remove(name: string): void {
    late.delete(name);
    delete objects[name];
    delete texts[name];
    sendChange({ kind: "remove", name });
  },

  /** Answers when all that was set before is on the disk; rejects when it cannot be written. */
  async saved(): Promise<void> {
    await saveChange({ kind: "nothing" });
  },

  names(): string[] {
    return [...new Set([...Object.keys(texts), ...Object.keys(objects), ...late.keys()])];
  },

  /** Brings the large items, and makes them ready in pieces, so that nobody has to wait for them later. */
  async bringAll(): Promise<void> {
    for (const [name, kind] of late) {
      const text = kind === "text" ? (await fetchStoredItem(name)).text : undefined;
      const entries = kind === "entries" ? await fetchEntries(name) : undefined;
      // Somebody may have asked for it, or changed it, meanwhile.
      if (!late.delete(name)) continue;
      if (text !== undefined) texts[name] = text;
      if (entries) objects[name] = entries;
    }
  },

  /** The entries' JSON texts by key. Throws when the item's text is no JSON object. */
  getEntries(name: string): Readonly<Entries> {
    bring(name);
    const text = texts[name];
    if (text !== undefined) {
      const value: unknown = text === "" ? {} : (JSON.parse(text) ?? {});
      if (typeof value !== "object" || Array.isArray(value))
        throw new SyntaxError(`${name} holds no JSON object`);
      const entries = withoutPrototype({});
      for (const [key, entry] of Object.entries(value as object)) entries[key] = JSON.stringify(entry);
      objects[name] = entries;
      delete texts[name];
    }
    return entriesOf(name) ?? withoutPrototype({});
  },

  /** One entry's JSON text, without the rest of a large item. Throws as `getEntries` does. */
  getEntry(name: string, key: string): string | undefined {
    if (late.get(name) === "entries") return entriesOf(name)?.[key] ?? storedEntry(name, key) ?? undefined;
    return keyValue.getEntries(name)[key];
  },

  /** Sets one entry to a JSON text; null removes it. */
  setEntry(name: string, key: string, json: string | null): void {
    const entries: Entries = keyValue.getEntries(name);
    objects[name] = entries;
    if (json === null) delete entries[key];
    else entries[key] = json;
    sendChange({ kind: "entry", name, key, json });
  },
};

function bring(name: string): void {
  if (!late.has(name)) return;
  const { text, entries } = storedItem(name);
  late.delete(name);
  if (text !== undefined) texts[name] = text;
  if (entries !== undefined) objects[name] = entries;
}

function entriesOf(name: string): Entries | undefined {
  const held = objects[name];
  if (typeof held !== "string") return held;
  const entries = withoutPrototype({});
  addLines(entries, held ? held.split("\n") : []);
  objects[name] = entries;
  return entries;
}

/** Fetches the entries in portions, so that the app stays responsive. */
async function fetchEntries(name: string): Promise<Entries> {
  const entries = withoutPrototype({});
  for (let last = 0; late.has(name); ) {
    const some = await fetchStoredEntries(name, last);
    if (!some) break;
    addLines(entries, some.lines.split("\n"));
    last = some.last;
    await new Promise((resolve) => setTimeout(resolve, 0));
  }
  return entries;
}

function addLines(entries: Entries, lines: readonly string[]): void {
  for (const line of lines) {
    const tab = line.indexOf("\t");
    entries[JSON.parse(line.slice(0, tab))] = line.slice(tab + 1);
  }
}

function textOf(entries: Entries): string {
  const members = Object.entries(entries).map(([key, json]) => `${JSON.stringify(key)}:${json}`);
  return `{${members.join(",")}}`;
}

function withoutPrototype(entries: Entries): Entries {
  return Object.assign(Object.create(null), entries);
}
