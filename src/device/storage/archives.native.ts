// Zip archives on a phone. Reading is the system module's work; it cannot write files from several places, so packing is
// done here, a piece at a time. An archive of over 4 GB cannot be packed.

import { Directory, File, Paths } from "expo-file-system";
import { Zip, ZipDeflate, ZipPassThrough } from "fflate";
import { listContents, subscribe, unzip } from "react-native-zip-archive";
import { DeviceError } from "../deviceError";
import type { ArchiveEntry, PackedFile, TransferProgress } from "../host/hostProtocol";
import { LARGEST_SHOWN, tooLarge } from "../largest";
import { cacheDirectory, ownAddress, plainPath, readableAddress } from "./addresses.native";
import { copyFile, piecesOf } from "./fileBytes.native";
import { joinAddress } from "./joinAddress";
import { putInPlace, writeWhole } from "./wholeFiles.native";

type OnProgress = (progress: TransferProgress) => void;
interface Wanted {
  name: string;
  to: string;
}

const LARGEST = 0xffffffff;
let count = 0;

export const archives = {
  /** The files in it, in their stored order. */
  async list(path: string): Promise<ArchiveEntry[]> {
    const entries = await reading(path, listContents);
    return entries.filter(({ isDirectory }) => !isDirectory).map(({ path: name, size }) => ({ name, size }));
  },

  /** Writes one of its files to an address of the app. */
  async extract(path: string, name: string, to: string): Promise<void> {
    const [written] = await archives.extractAll(path, [{ name, to }]);
    if (!written) throw new DeviceError({ code: "missing", message: "There is no such file in the archive" });
  },

  /** The same for several at once. Answers the names of those that could be had. */
  async extractAll(path: string, wanted: Wanted[]): Promise<string[]> {
    const extractTo = async (folder: Directory, source: string) => {
      const written: string[] = [];
      const sizes = new Map((await listContents(source)).map(({ path: name, size }) => [name, size]));
      // One by one, so that a damaged file does not stop the others.
      for (const { name, to } of wanted) {
        try {
          if ((sizes.get(name) ?? 0) > LARGEST_SHOWN) throw tooLarge(name);
          await unzip(source, plainPath(folder.uri), { entries: [name] });
          const file = fileIn(folder, name);
          if (file.size > LARGEST_SHOWN) throw tooLarge(name);
          putInPlace(file, to);
          written.push(name);
        } catch (error) {
          console.warn("A file of an archive could not be had", error);
        }
      }
      return written;
    };
    return reading(path, (source) => inFolderOfItsOwn((folder) => extractTo(folder, source)));
  },

  /** The same, but it rejects unless there is room for all and each is a plain file with the right checksum. */
  async unpack(path: string, wanted: Wanted[], onProgress: OnProgress): Promise<void> {
    const sizes = new Map((await archives.list(path)).map(({ name, size }) => [name, size]));
    const total = wanted.reduce((sum, { name }) => sum + (sizes.get(name) ?? 0), 0);
    if (total > Paths.availableDiskSpace)
      throw new DeviceError({ code: "full", message: "The disk is full" });
    await inFolderOfItsOwn(async (folder) => {
      const subscription = subscribe(({ progress }) => onProgress({ done: progress * total, total }));
      const entries = wanted.map(({ name }) => name);
      const source = plainPath(await readableAddress(path));
      await unzip(source, plainPath(folder.uri), { entries }).finally(() => subscription.remove());
      for (const { name, to } of wanted) {
        const file = fileIn(folder, name);
        if (file.size !== sizes.get(name)) throw new Error("The archive is damaged");
        putInPlace(file, to);
      }
    });
  },

  /** Writes an archive, whole or not at all. */
  async pack(packed: readonly PackedFile[], to: string, onProgress: OnProgress): Promise<void> {
    const sources: { file: PackedFile; address: string }[] = [];
    for (const file of packed) sources.push({ file, address: await readableAddress(file.from) });
    const total = sources.reduce((sum, { address }) => sum + new File(address).size, 0);
    if (total > LARGEST) throw new DeviceError({ code: "other", message: "More than 4 GB cannot be packed" });
    await writeWhole(to, async (part) => {
      part.create();
      const handle = part.open();
      let failure: Error | null = null;
      let done = 0;
      const archive = new Zip((error, bytes) => {
        if (error) failure = error;
        else handle.writeBytes(bytes);
      });
      try {
        for (const { file, address } of sources) {
          const entry = file.compress ? new ZipDeflate(file.name) : new ZipPassThrough(file.name);
          archive.add(entry);
          for await (const piece of piecesOf(address)) {
            entry.push(piece);
            done += piece.length;
            onProgress({ done, total });
          }
          entry.push(new Uint8Array(), true);
          if (failure) throw failure;
        }
        archive.end();
        if (failure) throw failure;
      } finally {
        handle.close();
      }
    });
  },
};

/** The system's module knows only plain files. One in a folder that a person has picked on Android is copied first. */
async function reading<Result>(path: string, work: (source: string) => Promise<Result>): Promise<Result> {
  const address = await readableAddress(path);
  if (!address.startsWith("content://")) return work(plainPath(address));
  return inFolderOfItsOwn(async (folder) => {
    const copy = new File(folder, "archive");
    await copyFile(new File(address), copy);
    return work(plainPath(copy.uri));
  });
}

async function inFolderOfItsOwn<Result>(work: (folder: Directory) => Promise<Result>): Promise<Result> {
  count += 1;
  const folder = new Directory(ownAddress(`${cacheDirectory}temp/archive-${Date.now()}-${count}`));
  folder.create({ intermediates: true });
  try {
    return await work(folder);
  } finally {
    folder.delete();
  }
}

function fileIn(folder: Directory, name: string): File {
  const file = new File(joinAddress(folder.uri, ...name.split("/").filter(Boolean)));
  // The module refuses names that lead out of the folder; what it wrote elsewhere is not taken.
  if (!file.exists || !file.uri.startsWith(folder.uri))
    throw new DeviceError({ code: "missing", message: "There is no such file in the archive" });
  return file;
}
