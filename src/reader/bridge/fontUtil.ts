// Brings the user's fonts to where the reader engine can load them.

import { documentDirectory, files } from "@/device/storage/files";
import { servedFolder } from "@/services/localServer/websiteServer";

export const FontUtil = {
  /** The address of a font file such as "Bitter.ttf"; empty when the device has no such font. */
  async getLocalFontUrl(serverUrl: string, fileName: string): Promise<string> {
    const font = files.join(documentDirectory, "font", fileName);
    if (!(await files.info(font)).exists) return "";
    await files.copy(font, files.join(servedFolder, fileName));
    return `${serverUrl}/dav/${encodeURIComponent(fileName)}`;
  },
};
