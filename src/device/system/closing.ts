// A browser's window that closes or loads anew. A phone takes the app to the background first, and tells nothing here.

const listeners = new Set<() => void>();

/** The listener can still change settings. */
export function onClosing(listener: () => void): () => void {
  listeners.add(listener);
  return () => listeners.delete(listener);
}

export function tellClosing(): void {
  for (const listener of listeners) listener();
}
