// Gives each sheet request a key of its own, so that a new request gets a new sheet, also right after another one.

const keys = new WeakMap<object, number>();
let count = 0;

export function useRequestKey(request: object): number {
  let key = keys.get(request);
  if (key === undefined) {
    count += 1;
    key = count;
    keys.set(request, key);
  }
  return key;
}
