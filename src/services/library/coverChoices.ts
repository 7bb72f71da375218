// Which cover the user has given a book. The choice travels with the settings, and tells every device's covers from older
// ones.

import { files } from "@/device/storage/files";
import { ConfigService } from "@/kit/settings/configService";
import { COVER_CHOICES, type CoverChoice } from "@/kit/sync/coverTasks";
import { oweDrive } from "../sync/driveDebts";
import { coverFolder } from "./libraryFolders";

/** The cover is on this device already, or was taken away: then its name is empty. */
export async function noteCover(key: string, name: string): Promise<void> {
  const { size, md5 } = name
    ? await files.info(files.join(coverFolder, name), { md5: true })
    : { size: 0, md5: "" };
  const choice: CoverChoice = { name, size, md5: md5 ?? "" };
  oweDrive("cover", [key]);
  ConfigService.setObjectConfig(key, choice, COVER_CHOICES);
}

/** Whether this device's cover is the chosen one; also where there is none to have. */
export async function hasChosenCover(key: string): Promise<boolean> {
  const choice = ConfigService.getObjectConfig<CoverChoice | null>(key, COVER_CHOICES, null);
  if (!choice?.name) return true;
  const { exists, md5 } = await files.info(files.join(coverFolder, choice.name), { md5: true });
  return exists && md5 === choice.md5;
}
