// The local HTTP server, from which web views load the reader engine, books and fonts, and its root folder. The
// subfolder `dav/` holds the files staged for the current run; it is emptied at every start.

import { LocalServer } from "@/device/network/localServer";
import { cacheDirectory, documentDirectory, files } from "@/device/storage/files";
import { readerSettings } from "@/kit/settings/readerSettings";
import { setting } from "@/kit/settings/setting";
import { GIGABYTE } from "@/kit/util/formatting";
import { FolderUtil } from "../library/folderUtil";

export const webRoot = files.join(documentDirectory, "website", "webroot");
/** Files in this folder are served as `serverUrl` + "/dav/" + name. Create the folder before writing to it. */
export const servedFolder = files.join(webRoot, "dav");
/** Books uploaded by other devices (see `wifiTransfer.ts`). */
export const uploadFolder = files.join(webRoot, "upload", "dav");

/** Receives the server and its URL; implemented by the app's store. */
interface ServerPlace {
  setServerUrl: (url: string) => void;
  setServerInstance: (server: { stop: () => Promise<void> } | null) => void;
}

let tellStart = () => {};

/** Ends when the server has started for the first time, or could not. */
export const serverStarted = new Promise<void>((resolve) => {
  tellStart = resolve;
});

/**
 * Called when the app starts: trims the cache, creates the app's folders, and starts the server. Returns the server's
 * URL.
 */
export async function startWebsiteServer(place: ServerPlace): Promise<string | undefined> {
  await trimCache();
  await Promise.all([servedFolder, uploadFolder].map(emptyFolder));
  // The web root has to be complete first, because web views load a page as soon as the server's URL is known.
  await FolderUtil.initLocalFolder().catch((error) =>
    console.error("The app's folders could not be made", error),
  );
  return startLoopbackServer(place).finally(tellStart);
}

/** Starts the server on the loopback interface, so that only this device can reach it. */
async function startLoopbackServer(place: ServerPlace): Promise<string | undefined> {
  try {
    const server = new LocalServer({ root: webRoot });
    const url = await server.start();
    place.setServerUrl(url);
    place.setServerInstance(server);
    return url;
  } catch (error) {
    console.error("error", error);
    return undefined;
  }
}

async function trimCache(): Promise<void> {
  try {
    const cache = await files.info(cacheDirectory, { total: true });
    if (!cache.exists) await files.makeFolder(cacheDirectory);
    if (cache.size <= cacheLimit() * GIGABYTE) return;
    for (const { name } of await files.list(cacheDirectory))
      await files.remove(files.join(cacheDirectory, name));
  } catch (error) {
    console.error("Error clearing cache directory:", error);
  }
}

/** The largest cache size in gigabytes. */
function cacheLimit(): number {
  const limit = setting("autoCleanCacheSize");
  return limit > 0 ? limit : readerSettings.autoCleanCacheSize.defaultValue;
}

export async function emptyFolder(folder: string): Promise<void> {
  try {
    if (!(await files.info(folder)).exists) return;
    await files.remove(folder);
    await files.makeFolder(folder);
  } catch (error) {
    console.error("Error clearing dav directory:", error);
  }
}
