// Fonts that the user added: a record in the settings, a file in the folder `font/`.

import { loadFont } from "@/device/screen/loadFont";
import { documentDirectory, files } from "@/device/storage/files";
import { ConfigService } from "@/kit/settings/configService";

export interface CustomFont {
  /** As the user named it. */
  label: string;
  /** The file's name, without its extension. */
  value: string;
  type: string;
}

export const fontPath = ({ value, type }: CustomFont) =>
  files.join(documentDirectory, "font", `${value}.${type}`);

/** Makes a font usable as the font family of its id. False when its file is missing. */
export async function registerFont(id: string): Promise<boolean> {
  const font = ConfigService.getAllObjectConfig<CustomFont>("customFonts")[id];
  if (!font) return false;
  const path = fontPath(font);
  if (!(await files.info(path)).exists) return false;
  await loadFont(id, files.pageAddress(path));
  return true;
}
