// Files that a person chooses in the phone's own pickers. The app reads a file by taking a copy of it.

import { getDocumentAsync } from "expo-document-picker";
import { launchImageLibraryAsync } from "expo-image-picker";
import { Platform } from "react-native";
import { files } from "../storage/files";
import { removeHanded } from "../storage/handedCopies.native";
import type { GivenFile } from "./givenFiles";

export const pickFiles = (): Promise<GivenFile[]> => pickDocuments({ multiple: true });
export const pickFile = async (): Promise<GivenFile | undefined> => (await pickDocuments({}))[0];
export const pickArchive = async (): Promise<GivenFile | undefined> =>
  (await pickDocuments({ type: "application/zip" }))[0];
export const pickPictures = (): Promise<GivenFile[]> => pickFromLibrary(true);
export const pickPicture = async (): Promise<GivenFile | undefined> => (await pickFromLibrary(false))[0];

async function pickDocuments(wishes: { multiple?: boolean; type?: string }): Promise<GivenFile[]> {
  // On Android the app can read the files where they lie, and the picker's copying would freeze the screen.
  const { assets } = await getDocumentAsync({ ...wishes, copyToCacheDirectory: Platform.OS === "ios" });
  return (assets ?? []).map(({ uri, name, mimeType = "" }) => givenFile(uri, name, mimeType));
}

async function pickFromLibrary(allowsMultipleSelection: boolean): Promise<GivenFile[]> {
  const { assets } = await launchImageLibraryAsync({ mediaTypes: "images", allowsMultipleSelection });
  return (assets ?? []).map(({ uri, fileName, mimeType = "" }) =>
    givenFile(uri, fileName ?? uri.slice(uri.lastIndexOf("/") + 1), mimeType),
  );
}

/** `uri`: a real address that the app may read now. `copy`: where a copy of it was laid for the app. */
export const givenFile = (uri: string, name: string, mimeType: string, copy = uri): GivenFile => ({
  name,
  mimeType,
  isFromFolder: false,
  async copyInto(folder) {
    const path = files.join(folder, name.replaceAll(/[/\\]/g, "-"));
    try {
      await files.copy(uri, path);
    } finally {
      removeHanded(copy);
    }
    return path;
  },
});

/** Nothing is held over a phone's window. */
export function tellOfFilesOverFrame(): void {}
export const listenToDrops =
  (_listener: object): (() => void) =>
  () => {};
