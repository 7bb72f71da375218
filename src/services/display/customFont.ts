// Fonts that the user has added: each has a record in the settings and a file in `font/`.

import { loadFont } from "@/device/screen/loadFont";
import { documentDirectory, files } from "@/device/storage/files";
import { ConfigService } from "@/kit/settings/configService";

export interface CustomFont {
  /** The display name that the user chose. */
  label: string;
  /** The file name without its extension. */
  value: string;
  type: string;
}

export const fontPath = ({ value, type }: CustomFont) =>
  files.join(documentDirectory, "font", `${value}.${type}`);

/** Loads a font, so that it can be used as `fontFamily` under its id. Returns false if the file is missing. */
export async function registerFont(id: string): Promise<boolean> {
  const font = ConfigService.getAllObjectConfig<CustomFont>("customFonts")[id];
  if (!font) return false;
  const path = fontPath(font);
  if (!(await files.info(path)).exists) return false;
  await loadFont(id, files.pageAddress(path));
  return true;
}
