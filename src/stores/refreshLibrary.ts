// Updates the library's screens. Call these functions after changing the library.

import { useBookStore } from "./bookStore";
import { useManagerStore } from "./managerStore";

/** Redraws lists and covers, after changes of pins, collections, records or files. */
export function redrawLibrary(): void {
  useManagerStore.setState(({ renderFlag }) => ({ renderFlag: renderFlag + 1 }));
}

/** Reloads the library and its shelves, and redraws them. */
export async function refreshLibrary(force = false): Promise<void> {
  await useBookStore.getState().fetchBooks(force);
  const { fetchShelfList, fetchRecentBookList } = useManagerStore.getState();
  fetchShelfList();
  fetchRecentBookList();
  redrawLibrary();
}
