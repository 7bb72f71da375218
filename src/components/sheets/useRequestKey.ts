// Returns a new React key for each sheet request, so that consecutive requests do not share a component's state.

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
