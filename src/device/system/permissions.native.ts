// What the phone's system wants its user to allow first. Only Android asks for these.

import { applicationId } from "expo-application";
import { requestNotificationPermissionsAsync } from "expo-audio";
import { Directory } from "expo-file-system";
import { ActivityAction, startActivityAsync } from "expo-intent-launcher";
// biome-ignore lint/correctness/useReactNativePlatformComponents: only Android is asked
import { PermissionsAndroid, Platform } from "react-native";

export const STORAGE_ROOT = "file:///storage/emulated/0/";

/** The system does not say it: whether it has been allowed shows in what works. */
export async function hasManageExternalStoragePermission(): Promise<boolean> {
  if (Platform.OS !== "android") return false;
  try {
    const root = new Directory(STORAGE_ROOT);
    // The folder makes it: whether a file that is not there yet could be written is always denied.
    const trial = root.createFile("test_permission.txt", "text/plain");
    trial.write("Permission test file");
    trial.delete();
    return root.exists;
  } catch {
    return false;
  }
}

/** Answers whether it is allowed now; where the system has a page for it, that page opens. */
export async function requestManageExternalStoragePermission(): Promise<boolean> {
  if (Platform.OS !== "android") return false;
  if (await hasManageExternalStoragePermission()) return true;
  // Before Android 11 there is a question in place of the page.
  if (Platform.Version < 30) {
    const { WRITE_EXTERNAL_STORAGE } = PermissionsAndroid.PERMISSIONS;
    return (await PermissionsAndroid.request(WRITE_EXTERNAL_STORAGE)) === PermissionsAndroid.RESULTS.GRANTED;
  }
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
