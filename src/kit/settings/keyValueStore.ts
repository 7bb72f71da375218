// Items of the settings store: a name and a text. JSON objects and lists are kept parsed until they change, so that a
// screen may read them for every row. What is handed out whole is shared and frozen; copy it to change it.

import { keyValue } from "@/device/storage/keyValue";

interface ParsedObject {
  values: Record<string, unknown>;
  /** What `objectOf` hands out; made anew when somebody asks after a change. */
  shown: Readonly<Record<string, unknown>> | null;
}

const parsedObjects = new Map<string, ParsedObject>();
const parsedLists = new Map<string, readonly unknown[]>();

export const KeyValueStore = {
  getItem(name: string): string | undefined {
    return keyValue.getText(name);
  },

  setItem(name: string, text: string): void {
    forget(name);
    keyValue.setText(name, text);
  },

  removeItem(name: string): void {
    forget(name);
    keyValue.remove(name);
  },

  objectOf(name: string): Readonly<Record<string, unknown>> {
    const parsed = parsedObject(name);
    const shown = parsed.shown ?? Object.freeze(Object.assign(Object.create(null), parsed.values));
    parsed.shown = shown;
    return shown;
  },

  /** One entry of an object, as a copy of the caller's own. */
  entryOf(name: string, key: string): unknown {
    const json = readOrSetAside(name, () => keyValue.getEntry(name, key), undefined);
    return json === undefined ? undefined : JSON.parse(json);
  },

  /** The entries' JSON texts as they are at any moment, for whoever walks a large object in slices. */
  textsOf(name: string): Readonly<Record<string, string>> {
    return readOrSetAside(name, () => keyValue.getEntries(name), {});
  },

  setEntry(name: string, key: string, value: unknown): void {
    const json = value === undefined ? undefined : JSON.stringify(value);
    // A damaged text is set aside before it would have to take the entry.
    readOrSetAside(name, () => keyValue.getEntries(name), {});
    // What nobody has read yet need not be parsed for a write.
    const parsed = parsedObjects.get(name);
    if (parsed) {
      if (json === undefined) delete parsed.values[key];
      else parsed.values[key] = freezeWhole(JSON.parse(json));
      parsed.shown = null;
    }
    keyValue.setEntry(name, key, json ?? null);
  },

  listOf(name: string): readonly unknown[] {
    const known = parsedLists.get(name);
    if (known) return known;
    const read = () => {
      const value: unknown = JSON.parse(keyValue.getText(name) || "[]") ?? [];
      if (Array.isArray(value)) return value;
      if (JSON.stringify(value) === "{}") return [];
      throw new SyntaxError(`${name} holds no list`);
    };
    const list = freezeWhole(readOrSetAside(name, read, []));
    parsedLists.set(name, list);
    return list;
  },

  setList(name: string, list: readonly unknown[]): void {
    KeyValueStore.setItem(name, JSON.stringify(list));
  },
};

function parsedObject(name: string): ParsedObject {
  const known = parsedObjects.get(name);
  if (known) return known;
  const values: Record<string, unknown> = Object.create(null);
  const entries = readOrSetAside(name, () => keyValue.getEntries(name), {});
  for (const [key, json] of Object.entries(entries)) values[key] = freezeWhole(JSON.parse(json));
  const parsed = { values, shown: null };
  parsedObjects.set(name, parsed);
  return parsed;
}

function forget(name: string): void {
  parsedObjects.delete(name);
  parsedLists.delete(name);
}

/** A damaged text must not keep the app from working: it moves to a name of its own and is reported. */
function readOrSetAside<T>(name: string, read: () => T, empty: T): T {
  try {
    return read();
  } catch (error) {
    if (!(error instanceof SyntaxError)) throw error;
    console.error(error, `the settings item ${name} is damaged and was set aside`);
    keyValue.setText(`${name}.damaged`, keyValue.getText(name) ?? "");
    KeyValueStore.removeItem(name);
    return empty;
  }
}

function freezeWhole<T>(value: T): T {
  if (typeof value !== "object" || value === null || Object.isFrozen(value)) return value;
  for (const part of Object.values(value)) freezeWhole(part);
  return Object.freeze(value);
}
