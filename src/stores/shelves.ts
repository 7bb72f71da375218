// Shelves are named lists of books; `sortedShelfList` is their order. Whoever changes one changes what all screens show.

import { ConfigService } from "@/kit/settings/configService";
import { useManagerStore } from "./managerStore";

/** Makes a shelf when there is none of this name, and shows it. */
export function createShelf(name: string): void {
  ConfigService.setMapConfig(name, "", "shelfList");
  ConfigService.setListConfig(name, "sortedShelfList");
  showShelf(name);
}

/** The shelf keeps its books and comes first. False when another one has the name: neither may lose its books. */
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

/** The books stay in the library. */
export function deleteShelf(name: string): void {
  ConfigService.deleteMapConfig(name, "shelfList");
  ConfigService.deleteListConfig(name, "sortedShelfList");
  showShelf(ConfigService.getAllListConfig("sortedShelfList")[0] ?? "");
}

/** Those that are not there yet go to its front, the last one first. */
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
