// What the phone's system wants its user to allow first. Only Android asks for these.

import { applicationId } from "expo-application";
import { requestNotificationPermissionsAsync } from "expo-audio";
import { Directory, File } from "expo-file-system";
import { ActivityAction, startActivityAsync } from "expo-intent-launcher";
import { Platform } from "react-native";

export const STORAGE_ROOT = "file:///storage/emulated/0/";

/** The system does not say it: whether it has been allowed shows in what works. */
export async function hasManageExternalStoragePermission(): Promise<boolean> {
  if (Platform.OS !== "android") return false;
  try {
    const root = new Directory(STORAGE_ROOT);
    const trial = new File(root, "test_permission.txt");
    trial.write("Permission test file");
    trial.delete();
    return root.exists;
  } catch {
    return false;
  }
}

/** Answers whether it is allowed already; otherwise the system's page for it opens. */
export async function requestManageExternalStoragePermission(): Promise<boolean> {
  if (Platform.OS !== "android") return false;
  if (await hasManageExternalStoragePermission()) return true;
  const ownPage = { data: `package:${applicationId}` };
  try {
    await startActivityAsync(ActivityAction.MANAGE_APP_ALL_FILES_ACCESS_PERMISSION, ownPage);
  } catch (error) {
    console.error("Error requesting MANAGE_EXTERNAL_STORAGE permission:", error);
    await startActivityAsync(ActivityAction.MANAGE_ALL_FILES_ACCESS_PERMISSION).catch((failure) =>
      console.error("Fallback permission request also failed:", failure),
    );
  }
  return false;
}

/** To show what plays, and to be controlled from there. */
export async function askToNotify(): Promise<boolean> {
  if (Platform.OS !== "android" || Number(Platform.Version) < 33) return true;
  return (await requestNotificationPermissionsAsync()).granted;
}
