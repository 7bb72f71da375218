// Looks into data from outside, whatever shape it has.

/** What lies at the end of a path of members; nothing where the path breaks off. */
export function dig(value: unknown, ...path: (string | number)[]): unknown {
  return path.reduce<unknown>(
    (at, name) => (typeof at === "object" && at ? Reflect.get(at, name) : undefined),
    value,
  );
}

/** A text or a number as a text; empty for all else. */
export function textAt(value: unknown, ...path: (string | number)[]): string {
  const found = dig(value, ...path);
  return typeof found === "string" || typeof found === "number" ? String(found) : "";
}

export function listAt(value: unknown, ...path: (string | number)[]): readonly unknown[] {
  const found = dig(value, ...path);
  return Array.isArray(found) ? found : [];
}
