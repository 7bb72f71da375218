// Adds and deletes the user's fonts.

import { type GivenFile, pickFile } from "@/device/exchange/givenFiles";
import { files } from "@/device/storage/files";
import { ConfigService } from "@/kit/settings/configService";
import { i18n } from "@/locales/i18n";
import { type CustomFont, fontPath } from "@/services/display/customFont";
import { removeTemporaryCopies, temporaryFolder } from "@/services/import/temporaryCopies";
import { toast } from "@/services/toast";
import { useManagerStore } from "@/stores/managerStore";
import { useReaderStore } from "@/stores/readerStore";

/**
 * Keeps three things in step for each font: its file, its record in "customFonts" and its key in
 * "fontList". The config is changed first, and the stores are then refetched from it, so screens
 * see a change only after this function has run. An import checks a temporary copy before it
 * touches the font folder. Deleting also clears the settings that name the font.
 */
export function fetchFonts(): void {
  useManagerStore.getState().fetchCustomFonts();
  useManagerStore.getState().fetchFontList();
}

/** Adds a font whose file is already in the font folder. */
export function storeFont(font: CustomFont): void {
  ConfigService.setObjectConfig(font.value, font, "customFonts");
  ConfigService.setListConfig(font.value, "fontList");
  fetchFonts();
}

const recordOf = (key: string) => ConfigService.getAllObjectConfig<CustomFont>("customFonts")[key];

/** Returns the new font's key. */
export async function handleAddLocalFont(
  pick: () => Promise<GivenFile | undefined> = pickFile,
): Promise<string | undefined> {
  try {
    const file = await pick();
    if (!file) return undefined;
    // The greedy first group splits at the last dot: "My Font-Bold.Italic.otf" gives "My
    // Font-Bold.Italic" and "otf". Without a match both are undefined.
    const [, base, type] = /^(.+)\.(ttf|otf|woff)$/i.exec(file.name) ?? [];
    if (!base || !type) {
      toast.error(i18n.t("Only ttf, otf, woff files are supported"));
      return undefined;
    }
    // Different names can give the same key, such as "A B.ttf" and "A-B.otf"; the later font then
    // replaces the earlier one.
    const key = base.replace(/[ .\\-]/g, "_");
    const font = { label: key, value: key, type };
    // Must be read before `storeFont` overwrites the record, as it holds the former file's type.
    const before = recordOf(key);
    const copy = await file.copyInto(temporaryFolder);
    try {
      if (!(await isFont(copy))) throw new Error("The file is no font");
      await files.copy(copy, fontPath(font));
    } finally {
      // Runs for a rejected file too, so no temporary copy is left behind by a failed check.
      await removeTemporaryCopies([copy]);
    }
    storeFont(font);
    // On file systems that ignore case, a name that differs only in case is the new file itself.
    if (before && before.type.toLowerCase() !== type.toLowerCase()) await files.remove(fontPath(before));
    toast.success(i18n.t("Font added successfully"));
    return key;
  } catch (error) {
    console.error("A font could not be added", error);
    toast.error(i18n.t("Failed to add font"));
    return undefined;
  }
}

/** Tells by the first bytes: of any other file, a page would silently keep its former font. */
async function isFont(path: string): Promise<boolean> {
  // A file shorter than four bytes gives a shorter string, which matches no signature; an empty
  // file is thus rejected.
  const start = String.fromCharCode(...(await files.readBytes(path, 0, 4)));
  return ["\0\x01\0\0", "true", "OTTO", "ttcf", "wOFF", "wOF2"].includes(start);
}

export async function doDeleteFont(key: string): Promise<void> {
  try {
    // The record supplies the type needed for the file's path, so it is read before it is deleted.
    // If removing the file throws, the config is still unchanged and the font stays listed.
    const font = recordOf(key);
    if (font) await files.remove(fontPath(font));
    ConfigService.deleteListConfig(key, "fontList");
    ConfigService.deleteObjectConfig(key, "customFonts");
    for (const name of ["systemFont", "fontFamily", "subFontFamily"] as const) {
      // An empty string resets the setting. Settings that use another font are left alone.
      if (ConfigService.getReaderConfig(name) === key) ConfigService.setReaderConfig(name, "");
    }
    useManagerStore.getState().fetchSystemFont();
    useReaderStore.getState().fetchFontFamily();
    useReaderStore.getState().fetchSubFontFamily();
    fetchFonts();
    toast.success(i18n.t("Removal successful"));
  } catch (error) {
    console.error("A font could not be removed", error);
    toast.error(i18n.t("Failed to remove font"));
  }
}
