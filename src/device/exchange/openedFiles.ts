// Files that the user opens with the app.

const listeners = new Set<(addresses: string[]) => void>();
const waiting: string[] = [];

/** Also hears those that came before the first listener. */
export function onOpenedFiles(listener: (addresses: string[]) => void): () => void {
  listeners.add(listener);
  if (waiting.length > 0) listener(waiting.splice(0));
  return () => listeners.delete(listener);
}

export function tellOpenedFiles(addresses: string[]): void {
  if (listeners.size === 0) waiting.push(...addresses);
  for (const listener of listeners) listener(addresses);
}
