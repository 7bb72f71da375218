// Lets the person choose a folder of this device.

import { pickBySystem } from "@/device/storage/folders";
import { useManagerStore } from "@/stores/managerStore";
import { answerOfSheet } from "../sheets/sheetRequests";

export const folderSheetName = "folderSheet";

/** The folder's name and its address, which the app may read from now on; null when none was chosen. */
export async function chooseFolder(): Promise<{ name: string; uri: string } | null> {
  if (pickBySystem) return pickBySystem();
  const target = "selectFolder";
  useManagerStore.setState({ sheetValue: null, sheetValueTarget: target, currentSheet: folderSheetName });
  const answer = await answerOfSheet(target, ({ currentSheet }) => currentSheet === folderSheetName);
  return answer && { name: answer.label, uri: answer.value };
}
