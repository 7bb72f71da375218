// Hands a file of the app to its user, by the phone's share sheet or into its photo library.

import { Directory, File } from "expo-file-system";
import { Asset, requestPermissionsAsync } from "expo-media-library";
import { isAvailableAsync, shareAsync } from "expo-sharing";
import { Platform, Share } from "react-native";
import { files } from "../storage/files";
import { pickBySystem } from "../storage/folders.native";
import type { ShareOptions } from "./sharing";

export const isSharingAvailable = isAvailableAsync;

/** Under the name that it has. The file may be removed as soon as this has ended. */
export function shareFile(path: string, { title, mimeType }: ShareOptions): Promise<void> {
  return shareAsync(files.pageAddress(path), { dialogTitle: title, mimeType });
}

export const saveToFolder = Platform.OS === "android" ? saveToPickedFolder : undefined;

async function saveToPickedFolder(path: string): Promise<boolean> {
  const folder = await pickBySystem();
  if (folder) await new File(files.pageAddress(path)).copy(new Directory(folder.uri), { overwrite: true });
  return folder !== null;
}

/** False when the user does not allow it. */
export async function saveToPhotos(path: string): Promise<boolean> {
  const { granted } = await requestPermissionsAsync(true);
  if (granted) await Asset.create(files.pageAddress(path));
  return granted;
}

/** Leaving the sheet without a choice is no failure. */
export async function shareText(text: string): Promise<boolean> {
  await Share.share({ message: text });
  return true;
}
