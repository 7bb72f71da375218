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

function showShelf(name: string): void {
  const { setCurrentShelfName, fetchShelfList, fetchSortedShelfList } = useManagerStore.getState();
  setCurrentShelfName(name);
  fetchShelfList();
  fetchSortedShelfList();
}
