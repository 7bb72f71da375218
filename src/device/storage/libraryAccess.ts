// Whether this window can keep anything at the moment, and why not.

/** "lost": the host has ended; "taken": another window has the library; "locked": this one lacks the secret. */
export type LibraryAccess = "connected" | "lost" | "taken" | "locked";

let access: LibraryAccess = "connected";
const accessListeners = new Set<() => void>();
const troubleListeners = new Set<(message: string) => void>();

export function libraryAccess(): LibraryAccess {
  return access;
}

export function onLibraryAccess(listener: () => void): () => void {
  accessListeners.add(listener);
  return () => accessListeners.delete(listener);
}

export function setLibraryAccess(next: LibraryAccess): void {
  if (next === access) return;
  access = next;
  for (const listener of accessListeners) listener();
}

/** Hears why settings cannot be written at the moment. */
export function onStorageTrouble(listener: (message: string) => void): () => void {
  troubleListeners.add(listener);
  return () => troubleListeners.delete(listener);
}

export function tellStorageTrouble(message: string): void {
  for (const listener of troubleListeners) listener(message);
}

/** Starts the page again as the one that owns the library. */
export function takeOver(): void {
  sessionStorage.setItem("veldo-take-over", "yes");
  location.reload();
}
