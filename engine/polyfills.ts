// Functions that the parsers use and that web views based on Chrome 92 lack.

function define(target: object, name: string, value: unknown): void {
  // A built-in version is kept. defineProperty leaves the new one non-enumerable, so for...in
  // loops over arrays don't list it.
  if (!(name in target)) Object.defineProperty(target, name, { value, configurable: true, writable: true });
}

define(Object, "hasOwn", (target: object, key: PropertyKey) =>
  Boolean(Reflect.getOwnPropertyDescriptor(target, key)),
);

function lastIndex<T>(items: T[], matches: (item: T, index: number) => unknown): number {
  // Without a match, or for an empty array, the result is -1.
  let at = items.length - 1;
  while (at >= 0 && !matches(items[at] as T, at)) at--;
  return at;
}

define(Array.prototype, "findLastIndex", function findLastIndex<T>(this: T[], matches: (item: T) => unknown) {
  return lastIndex(this, matches);
});
define(Array.prototype, "findLast", function findLast<T>(this: T[], matches: (item: T) => unknown) {
  // Index -1 reads undefined, the result findLast owes for no match.
  return this[lastIndex(this, matches)];
});
