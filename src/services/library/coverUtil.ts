// Book covers. Each is an image file `cover/KEY.type`, on the device and on the drive.

import { cacheDirectory, files } from "@/device/storage/files";
import { createKey } from "@/kit/records/recordKey";
import { base64ToArrayBuffer } from "@/kit/util/base64";
import { sendCovers } from "../sync/fileTransfers";
import { SyncService } from "../sync/syncService";
import { chooseCover } from "./coverChoices";
import { coverFolder, entriesOf, filesOfBook, hasDataSource } from "./libraryFolders";

export const CoverUtil = {
  /** Returns "" if the book has no cover. */
  async getCoverUri(key: string): Promise<string> {
    const [name] = key ? await filesOfBook(coverFolder, key) : [];
    return name ? files.join(coverFolder, name) : "";
  },

  /** Saves a cover from a data URL. Returns false, without changing anything, if there is no image. */
  async saveCover(key: string, cover: string): Promise<boolean> {
    if (!key || !bytesOf(cover)) return false;
    await replaceCover(key, () => CoverUtil.writeCover(key, cover));
    return true;
  },

  /**
   * Writes the cover file of a new book and returns its name, or "" if there is no image. Does not record a choice or
   * upload anything.
   */
  async writeCover(key: string, cover: string): Promise<string> {
    if (!key || !cover) return "";
    const bytes = bytesOf(cover);
    if (!bytes) {
      console.error("Invalid base64 data");
      return "";
    }
    const name = `${key}.${getCoverExtensionFromBase64(cover)}`;
    await files.write(files.join(coverFolder, name), bytes);
    return name;
  },

  /** Saves a cover from an image file. */
  async saveCoverUri(key: string, from: string): Promise<void> {
    if (!key || !from) return;
    await replaceCover(key, async () => {
      const name = coverName(key, from);
      await files.copy(from, files.join(coverFolder, name));
      return name;
    });
  },

  /** Accepts a book key or a file name. */
  async uploadCover(keyOrName: string): Promise<void> {
    const drive = await SyncService.getSyncUtil();
    for (const { name } of await entriesOf(coverFolder)) {
      if (name === keyOrName || name.startsWith(`${keyOrName}.`)) await drive.uploadFile(name, name, "cover");
    }
  },

  async downloadCover(name: string): Promise<void> {
    await (await SyncService.getSyncUtil()).downloadFile(name, name, "cover");
  },

  /** Returns false if a cover could not be deleted. */
  async deleteCover(key: string): Promise<boolean> {
    try {
      await replaceCover(key, async () => "");
      return true;
    } catch (error) {
      console.error(error);
      return false;
    }
  },

  /** Deletes the cover from this device only. */
  async deleteOfflineCover(key: string): Promise<void> {
    try {
      for (const name of await filesOfBook(coverFolder, key))
        await files.remove(files.join(coverFolder, name));
    } catch (error) {
      console.error(error);
    }
  },

  async getLocalCoverList(): Promise<string[]> {
    return (await entriesOf(coverFolder)).map(({ name }) => name);
  },

  async getCloudCoverList(): Promise<readonly string[]> {
    return hasDataSource() ? (await SyncService.getSyncUtil()).listFiles("cover") : [];
  },

  /** Writes the image of a data URL to a temporary file. Returns "" if that fails. */
  async getImageUriFromBase64(imgSrc: string): Promise<string> {
    if (!imgSrc) return "";
    try {
      const bytes = bytesOf(imgSrc);
      if (!bytes) throw new Error("No picture in this address");
      const name = `${createKey()}.${getCoverExtensionFromBase64(imgSrc)}`;
      const path = files.join(cacheDirectory, "temp", name);
      await files.write(path, bytes);
      return path;
    } catch (error) {
      console.error("Error saving cover:", error);
      return "";
    }
  },
};

/** The file name for an image that becomes a book's cover. */
export const coverName = (key: string, picture: string): string =>
  `${key}.${/\.(\w+)$/.exec(picture)?.[1] ?? "png"}`;

/** Deletes empty cover files, which cannot be displayed. */
export async function deleteBrokenCover(): Promise<void> {
  try {
    for (const { name, size, isFolder } of await entriesOf(coverFolder)) {
      if (size === 0 && !isFolder) await files.remove(files.join(coverFolder, name));
    }
  } catch (error) {
    console.error(error);
  }
}

function getCoverExtensionFromBase64(cover: string): string {
  return /^data:image\/(\w+);base64,/.exec(cover)?.[1] ?? "png";
}

function bytesOf(cover: string): Uint8Array<ArrayBuffer> | null {
  const payload = cover.split("base64,")[1];
  try {
    return payload ? new Uint8Array(base64ToArrayBuffer(payload)) : null;
  } catch {
    return null;
  }
}

async function replaceCover(key: string, write: () => Promise<string>): Promise<void> {
  await chooseCover(key, async () => {
    const name = await write();
    const others = (await filesOfBook(coverFolder, key)).filter((other) => other !== name);
    await files.removeAll(others.map((other) => files.join(coverFolder, other)));
    return name;
  });
  // Uploaded in the background; the caller does not wait for it.
  void sendCovers([key]);
}
