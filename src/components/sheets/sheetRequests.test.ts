/*
 * Checks the order in which `openWhenFree` shows waiting sheets, by recording each change of
 * `currentSheet`.
 */
import { expect, test } from "vitest";
import { useManagerStore } from "@/stores/managerStore";
import { closeSheet, openWhenFree } from "./sheetRequests";

test("sheets that open automatically wait for the user's sheets and for each other", () => {
  const { setCurrentSheet } = useManagerStore.getState();
  const shown: string[] = [];
  // Subscribed before the waiting sheets, so each "" is recorded before the sheet that opens in
  // response.
  useManagerStore.subscribe(({ currentSheet }, before) => {
    if (currentSheet !== before.currentSheet) shown.push(currentSheet);
  });
  setCurrentSheet("addNoteSheet");
  openWhenFree(() => setCurrentSheet("addLocalSheet"));
  openWhenFree(() => setCurrentSheet("updateAppSheet"));
  // Cancelled at once, so it never appears.
  openWhenFree(() => setCurrentSheet("generalListSheet"))();

  for (let turn = 0; turn < 4; turn++) closeSheet();

  expect(shown).toEqual(["addNoteSheet", "", "addLocalSheet", "", "updateAppSheet", ""]);
});
