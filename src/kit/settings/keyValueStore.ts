// The settings store: text values by name. JSON objects and lists stay parsed in a cache until they change, so reading
// them for every row of a list is cheap. `objectOf` and `listOf` return the frozen cached objects; copy them to change
// them.

import { keyValue } from "@/device/storage/keyValue";

interface ParsedObject {
  values: Record<string, unknown>;
  /** The frozen copy that `objectOf` returns; null until it is requested again after a change. */
  shown: Readonly<Record<string, unknown>> | null;
}

const parsedObjects = new Map<string, ParsedObject>();
const parsedLists = new Map<string, readonly string[]>();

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

  /** Returns one entry of an object as a fresh copy. */
  entryOf(name: string, key: string): unknown {
    const json = readOrSetAside(name, () => keyValue.getEntry(name, key), undefined);
    return json === undefined ? undefined : JSON.parse(json);
  },

  /** A snapshot of the entries' JSON texts, for code that processes a large object in slices. */
  textsOf(name: string): Readonly<Record<string, string>> {
    return readOrSetAside(name, () => keyValue.getEntries(name), {});
  },

  setEntry(name: string, key: string, value: unknown): void {
    const json = value === undefined ? undefined : JSON.stringify(value);
    // Sets a damaged text aside first; an entry could not be added to it.
    readOrSetAside(name, () => keyValue.getEntries(name), {});
    // Only updates the parse cache; an object that was never read is not parsed just for a write.
    const parsed = parsedObjects.get(name);
    if (parsed) {
      if (json === undefined) delete parsed.values[key];
      else parsed.values[key] = freezeWhole(JSON.parse(json));
      parsed.shown = null;
    }
    keyValue.setEntry(name, key, json ?? null);
  },

  listOf(name: string): readonly string[] {
    const known = parsedLists.get(name);
    if (known) return known;
    const read = () => {
      const value: unknown = JSON.parse(keyValue.getText(name) || "[]") ?? [];
      // All lists hold texts. Another device may have sent something else, which no screen could show.
      if (Array.isArray(value)) return value.filter((entry) => typeof entry === "string");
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

/**
 * Invalid JSON must not stop the app: the text is moved to `NAME.damaged`, the error is logged, and the item starts
 * empty.
 */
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
