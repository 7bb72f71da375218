// The local HTTP server that the web views load the reader engine's pages, books and fonts from, and the folder that it
// serves. The folder's part `dav/` holds what was put there for this run; it is emptied at every start.

import { LocalServer } from "@/device/network/localServer";
import { cacheDirectory, documentDirectory, files } from "@/device/storage/files";
import { readerSettings } from "@/kit/settings/readerSettings";
import { setting } from "@/kit/settings/setting";
import { GIGABYTE } from "@/kit/util/formatting";
import { FolderUtil } from "../library/folderUtil";

export const webRoot = files.join(documentDirectory, "website", "webroot");
/** Files put here can be loaded as `serverUrl` + "/dav/" + name. Whoever writes makes the folder. */
export const servedFolder = files.join(webRoot, "dav");
/** What other devices have uploaded. */
export const uploadFolder = files.join(webRoot, "upload", "dav");

const PORT = 3456;

/** Where the server's address is kept for everybody; the app's store has these. */
interface ServerPlace {
  setServerUrl: (url: string) => void;
  setServerInstance: (server: { stop: () => Promise<void> } | null) => void;
}

/** The start of the app: trims the cache, makes the folders, and starts the server when it has its pages; answers its origin. */
export async function startWebsiteServer(place: ServerPlace): Promise<string | undefined> {
  await trimCache();
  await Promise.all([servedFolder, uploadFolder].map(emptyFolder));
  // Whoever gets the server's address loads a page from it at once.
  await FolderUtil.initLocalFolder().catch((error) =>
    console.error("The app's folders could not be made", error),
  );
  return startLoopbackServer(place);
}

/** Only the server, for this device only. The served folder stays as it is. */
async function startLoopbackServer(place: ServerPlace): Promise<string | undefined> {
  try {
    const server = new LocalServer({ root: webRoot, port: PORT });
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

/** In gigabytes. */
function cacheLimit(): number {
  const limit = setting("autoCleanCacheSize");
  return limit > 0 ? limit : readerSettings.autoCleanCacheSize.standard;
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
