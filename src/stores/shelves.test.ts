/*
 * Runs the shelf functions in one sequence on a shared configuration and store, so each
 * expectation rests on the steps before it.
 */
import { expect, test } from "vitest";
import { ConfigService } from "@/kit/settings/configService";
import { useManagerStore } from "./managerStore";
import { createShelf, deleteShelf, renameShelf } from "./shelves";

test("a renamed shelf keeps its books and comes first; no other one loses its own", () => {
  createShelf("Sea");
  createShelf("Land");
  ConfigService.setMapConfig("Sea", "1", "shelfList");
  ConfigService.setMapConfig("Land", "2", "shelfList");

  // The refusal comes before any write, so Land still holds book 2 below.
  expect(renameShelf("Sea", "Land")).toBe(false);
  expect(renameShelf("Sea", "Ocean")).toBe(true);

  const { shelfList, sortedShelfList, currentShelfName } = useManagerStore.getState();
  expect(shelfList).toEqual({ Land: ["2"], Ocean: ["1"] });
  expect(sortedShelfList).toEqual(["Ocean", "Land"]);
  expect(currentShelfName).toBe("Ocean");

  deleteShelf("Ocean");
  // The first remaining name is selected after a deletion.
  expect(useManagerStore.getState()).toMatchObject({ sortedShelfList: ["Land"], currentShelfName: "Land" });
});
