// Lets the user choose a folder on this device.

import { pickBySystem } from "@/device/storage/folders";
import { useManagerStore } from "@/stores/managerStore";
import { waitForSheetResult } from "../sheets/sheetRequests";

export const folderSheetName = "folderSheet";

/** Resolves to the folder's name and URI, with lasting read permission, or to null if none was chosen. */
export async function chooseFolder(): Promise<{ name: string; uri: string } | null> {
  if (pickBySystem) return pickBySystem();
  const target = "selectFolder";
  useManagerStore.setState({ sheetValue: null, sheetValueTarget: target, currentSheet: folderSheetName });
  const answer = await waitForSheetResult(target, ({ currentSheet }) => currentSheet === folderSheetName);
  return answer && { name: answer.label, uri: answer.value };
}
