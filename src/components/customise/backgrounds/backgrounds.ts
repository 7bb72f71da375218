// Manages the images that can be used as page backgrounds. The user's own images, imported or downloaded, are stored in
// `background/`.

import type { ImageSourcePropType } from "react-native";
import { pickPictures } from "@/device/exchange/givenFiles";
import { cacheDirectory, documentDirectory, files } from "@/device/storage/files";
import type { FeaturedBackground } from "@/kit/config/featuredBackgrounds";
import { createKey } from "@/kit/records/recordKey";
import { ConfigService } from "@/kit/settings/configService";
import { isLightPicture, lightPage } from "@/kit/text/pictureHeader";
import { i18n } from "@/locales/i18n";
import { analyzeImageColors } from "@/services/display/imageColors";
import { makeLightCopy } from "@/services/display/lightPicture";
import { getFileExtension } from "@/services/import/importDetection";
import { removeTemporaryCopies, temporaryFolder } from "@/services/import/temporaryCopies";
import { toast } from "@/services/toast";
import { type CustomBackground, useReaderStore } from "@/stores/readerStore";
import { BackgroundImageConfig } from "../../options/optionTables";
import { openConfirmSheet } from "../../sheets/sheetRequests";
import type { ChooseLook } from "../pageLook";
import { downloadFailure, downloadFeatured, downloadToast } from "../storageHost";

const pathOf = (name: string) => files.join(documentDirectory, "background", name);
const copyOf = (name: string) => files.join(cacheDirectory, "backgrounds", `${name}.jpg`);

/** Built-in images have short names, the user's own have long ones. */
export const isOwnPicture = (name: string): boolean => name.length > 10;

export function pictureOf(name: string): ImageSourcePropType | undefined {
  if (isOwnPicture(name)) return { uri: files.pageAddress(pathOf(name)) };
  return BackgroundImageConfig.find((picture) => picture.name === name)?.uri;
}

/**
 * The path of a copy of the user's picture, for a window that can't show the picture itself, or not without standing
 * still. Rejects if it can't be drawn.
 */
export async function drawnBackground(name: string): Promise<string> {
  const copy = copyOf(name);
  if (!(await files.info(copy)).exists) await makeLightCopy(pathOf(name), copy, lightPage);
  return copy;
}

export function fetchBackgrounds(): void {
  useReaderStore.getState().fetchBackgroundList();
  useReaderStore.getState().fetchCustomBackgrounds();
}

/** Where a picture is that the window can show. Removes one that nobody can draw. */
async function shownPath(name: string): Promise<string> {
  try {
    const isLight = isLightPicture(await files.readBytes(pathOf(name)), lightPage);
    return isLight ? pathOf(name) : await drawnBackground(name);
  } catch (error) {
    await files.remove(pathOf(name));
    throw error;
  }
}

async function storeBackground(id: string, name: string): Promise<void> {
  const { textColor, backgroundColor } = await analyzeImageColors(await shownPath(name));
  ConfigService.setObjectConfig(id, { id, name, textColor, backgroundColor }, "customBackgrounds");
  ConfigService.setListConfig(id, "backgroundList");
  fetchBackgrounds();
}

export async function importBackgrounds(): Promise<void> {
  const copies: string[] = [];
  try {
    for (const file of await pickPictures()) {
      const copy = await file.copyInto(temporaryFolder);
      copies.push(copy);
      const id = createKey();
      // If the path has no extension, the text after its last dot is something else, and is not used.
      const extension = /^\w+$/.exec(await getFileExtension(file.name, copy, file.mimeType))?.[0] ?? "img";
      await files.copy(copy, pathOf(`${id}.${extension}`));
      await storeBackground(id, `${id}.${extension}`);
    }
    if (copies.length > 0) toast.success(i18n.t("Imported successfully"));
  } catch (error) {
    console.error("A background could not be imported", error);
    toast.error(i18n.t("Import failed"));
  }
  await removeTemporaryCopies(copies);
}

export async function downloadBackground({ id, picture }: FeaturedBackground): Promise<void> {
  if (useReaderStore.getState().backgroundList.includes(id)) {
    toast.plain(i18n.t("Background already downloaded"), downloadToast);
    return;
  }
  try {
    await downloadFeatured(picture, pathOf(`${id}.png`));
    await storeBackground(id, `${id}.png`);
    toast.success(i18n.t("Download successful"), downloadToast);
  } catch (error) {
    console.warn("A background could not be downloaded", error);
    toast.error(downloadFailure(error), downloadToast);
  }
}

export async function deleteBackground({ id, name }: CustomBackground, choose: ChooseLook): Promise<void> {
  if (!(await openConfirmSheet(i18n.t("Confirm deletion"), "confirmRemoveBackground"))) return;
  if (!isOwnPicture(name)) {
    toast.error(i18n.t("Built-in background cannot be deleted"));
    return;
  }
  ConfigService.deleteObjectConfig(id, "customBackgrounds");
  ConfigService.deleteListConfig(id, "backgroundList");
  if (useReaderStore.getState().backgroundImage === name)
    choose({ backgroundImage: "", textColor: "", backgroundColor: "" });
  files.removeAll([pathOf(name), copyOf(name)]).catch(console.error);
  fetchBackgrounds();
  toast.success(i18n.t("Deletion successful"));
}
