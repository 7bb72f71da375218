// Serves the user's fonts to the reader engine.

import { documentDirectory, files } from "@/device/storage/files";
import { servedFolder } from "@/services/localServer/websiteServer";

export const FontUtil = {
  /** The URL of a font file such as "Bitter.ttf", or "" if it does not exist. */
  async getLocalFontUrl(serverUrl: string, fileName: string): Promise<string> {
    const font = files.join(documentDirectory, "font", fileName);
    if (!(await files.info(font)).exists) return "";
    await files.copy(font, files.join(servedFolder, fileName));
    return `${serverUrl}/dav/${encodeURIComponent(fileName)}`;
  },
};
