// Reads values from untyped data, such as parsed JSON from a server, without throwing.

/** The value at a path of property names and indexes; undefined if the path does not exist. */
export function dig(value: unknown, ...path: (string | number)[]): unknown {
  return path.reduce<unknown>(
    (at, name) => (typeof at === "object" && at ? Reflect.get(at, name) : undefined),
    value,
  );
}

/** The string or number at a path, as a string; "" for anything else. */
export function textAt(value: unknown, ...path: (string | number)[]): string {
  const found = dig(value, ...path);
  return typeof found === "string" || typeof found === "number" ? String(found) : "";
}

export function listAt(value: unknown, ...path: (string | number)[]): readonly unknown[] {
  const found = dig(value, ...path);
  return Array.isArray(found) ? found : [];
}
