// The folders that the app scans for new books.

import { ConfigService } from "../settings/configService";

export interface AutoImportFolder {
  /** The time when the folder was added, in milliseconds. */
  id: string;
  name: string;
  uri: string;
}

export const AUTO_IMPORT_FOLDERS_KEY = "autoImportFolders";
export const AUTO_IMPORT_FOLDER_LIST_KEY = "autoImportFolderList";

/** The folders, last added first. An empty list if the setting is damaged. */
export function loadAutoImportFolders(): AutoImportFolder[] {
  try {
    const folders = ConfigService.getAllObjectConfig<AutoImportFolder>(AUTO_IMPORT_FOLDERS_KEY);
    return ConfigService.getAllListConfig(AUTO_IMPORT_FOLDER_LIST_KEY).flatMap((id) => folders[id] ?? []);
  } catch {
    return [];
  }
}

export function addAutoImportFolder(folder: AutoImportFolder): void {
  ConfigService.setObjectConfig(folder.id, folder, AUTO_IMPORT_FOLDERS_KEY);
  ConfigService.setListConfig(folder.id, AUTO_IMPORT_FOLDER_LIST_KEY);
}

export function removeAutoImportFolder(id: string): void {
  ConfigService.deleteObjectConfig(id, AUTO_IMPORT_FOLDERS_KEY);
  ConfigService.deleteListConfig(id, AUTO_IMPORT_FOLDER_LIST_KEY);
}
