/** Keeps what is on its way for those who ask next. A failure is not kept: the server may be back by then. */
export function keepGood<Key, Value>(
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
