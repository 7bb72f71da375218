// Changes the user's shelves, which are named lists of books, and updates the screens. `sortedShelfList` has their
// order.

import { ConfigService } from "@/kit/settings/configService";
import { useManagerStore } from "./managerStore";

/** Creates a shelf if there is none of this name, and selects it. */
export function createShelf(name: string): void {
  ConfigService.setMapConfig(name, "", "shelfList");
  ConfigService.setListConfig(name, "sortedShelfList");
  showShelf(name);
}

/** Renames a shelf, which then comes first. Returns false if another shelf has the name. */
export function renameShelf(current: string, name: string): boolean {
  const shelves = ConfigService.getAllMapConfig("shelfList");
  if (name !== current && Object.hasOwn(shelves, name)) return false;
  const books = shelves[current] ?? [];
  ConfigService.deleteMapConfig(current, "shelfList");
  ConfigService.setOneMapConfig(name, books, "shelfList");
  ConfigService.deleteListConfig(current, "sortedShelfList");
  ConfigService.setListConfig(name, "sortedShelfList");
  showShelf(name);
  return true;
}

/** Deletes a shelf. Its books stay in the library. */
export function deleteShelf(name: string): void {
  ConfigService.deleteMapConfig(name, "shelfList");
  ConfigService.deleteListConfig(name, "sortedShelfList");
  showShelf(ConfigService.getAllListConfig("sortedShelfList")[0] ?? "");
}

/** Adds books to the front of a shelf, the last key first. Books that are already there keep their place. */
export function putOnShelf(name: string, keys: readonly string[]): void {
  const held = ConfigService.getMapConfig(name, "shelfList");
  const known = new Set(held);
  const added = [...new Set(keys)].filter((key) => !known.has(key));
  ConfigService.setOneMapConfig(name, [...added.reverse(), ...held], "shelfList");
  useManagerStore.getState().fetchShelfList();
}

export function takeFromShelf(name: string, keys: readonly string[]): void {
  const unwanted = new Set(keys);
  const left = ConfigService.getMapConfig(name, "shelfList").filter((key) => !unwanted.has(key));
  ConfigService.setOneMapConfig(name, left, "shelfList");
  useManagerStore.getState().fetchShelfList();
}

function showShelf(name: string): void {
  const { setCurrentShelfName, fetchShelfList, fetchSortedShelfList } = useManagerStore.getState();
  setCurrentShelfName(name);
  fetchShelfList();
  fetchSortedShelfList();
}
