// Hands a file of the app to its user, by the phone's share sheet or into its photo library.

import { Asset, requestPermissionsAsync } from "expo-media-library";
import { isAvailableAsync, shareAsync } from "expo-sharing";
import { Share } from "react-native";
import { files } from "../storage/files";
import type { ShareOptions } from "./sharing";

export const isSharingAvailable = isAvailableAsync;

/** Under the name that it has. The file may be removed as soon as this has ended. */
export function shareFile(path: string, { title, mimeType }: ShareOptions): Promise<void> {
  return shareAsync(files.pageAddress(path), { dialogTitle: title, mimeType });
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
