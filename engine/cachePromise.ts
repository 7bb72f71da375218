/** Caches a promise, but not if it fails: the next attempt may succeed. */
export function cachePromise<Key, Value>(
  known: Map<Key, Promise<Value>>,
  key: Key,
  value: Promise<Value>,
): Promise<Value> {
  known.set(key, value);
  value.catch(() => {
    if (known.get(key) === value) known.delete(key);
  });
  return value;
}
