// The app's place in iCloud on an iPhone or iPad. What `cloudContainer.ts` promises holds here too, but for one thing: a
// file that is no text is deleted before its successor is written, since the system's module has no other way.

import { File } from "expo-file-system";
import { Platform } from "react-native";
import { CloudStorage, CloudStorageScope } from "react-native-cloud-storage";
import type { FolderEntry } from "../host/hostProtocol";
import { plainPath, readableAddress } from "../storage/addresses.native";
import { writeWhole } from "../storage/wholeFiles.native";

type Path = readonly string[];

const scope = CloudStorageScope.Documents;
const PATIENCE = 60_000;

export const cloudContainer = {
  isAvailable: async (): Promise<boolean> => Platform.OS === "ios" && CloudStorage.isCloudAvailable(),

  async list(folder: Path): Promise<FolderEntry[]> {
    const path = folder.join("/");
    await CloudStorage.mkdir(path, scope);
    const names = await CloudStorage.readdir(path, scope);
    return Promise.all(
      names.map(async (name) => {
        const entry = await CloudStorage.stat([...folder, name].join("/"), scope);
        return { name, isFolder: entry.isDirectory(), size: entry.size, modified: Math.round(entry.mtimeMs) };
      }),
    );
  },

  async upload(from: string, path: Path): Promise<void> {
    const source = await readableAddress(from);
    const target = path.join("/");
    if (target.endsWith(".json")) {
      await CloudStorage.mkdir(path.slice(0, -1).join("/"), scope);
      await CloudStorage.writeFile(target, await new File(source).text(), scope);
    } else {
      const type = { mimeType: "application/octet-stream" };
      await CloudStorage.uploadFile(target, plainPath(source), type, scope);
    }
  },

  async download(path: Path, to: string): Promise<number | undefined> {
    const source = path.join("/");
    if (!(await isHere(path))) return undefined;
    await writeWhole(to, (part) => CloudStorage.downloadFile(source, plainPath(part.uri), scope));
    return (await CloudStorage.stat(source, scope)).size;
  },

  async remove(path: Path): Promise<void> {
    const target = path.join("/");
    if (await CloudStorage.exists(target, scope)) await CloudStorage.unlink(target, scope);
  },
};

/** A file that is only in the cloud has a placeholder, and comes when it is asked for. */
async function isHere(path: Path): Promise<boolean> {
  const file = path.join("/");
  const placeholder = file.replace(/[^/]+$/, ".$&.icloud");
  const end = Date.now() + PATIENCE;
  if (await CloudStorage.exists(file, scope)) return true;
  if (!(await CloudStorage.exists(placeholder, scope))) return false;
  await CloudStorage.triggerSync(placeholder, scope);
  while (!(await CloudStorage.exists(file, scope))) {
    if (Date.now() > end) throw new Error("The file did not come from iCloud in time");
    await new Promise((resume) => setTimeout(resume, 500));
  }
  return true;
}
