// For whoever has changed the library: its screens follow.

import { useBookStore } from "./bookStore";
import { useManagerStore } from "./managerStore";

/** Lists and covers are drawn anew: pins, collections, records or files have changed. */
export function redrawLibrary(): void {
  useManagerStore.setState(({ renderFlag }) => ({ renderFlag: renderFlag + 1 }));
}

/** The same after the library and its shelves have been read again. */
export async function refreshLibrary(force = false): Promise<void> {
  await useBookStore.getState().fetchBooks(force);
  const { fetchShelfList, fetchRecentBookList } = useManagerStore.getState();
  fetchShelfList();
  fetchRecentBookList();
  redrawLibrary();
}
