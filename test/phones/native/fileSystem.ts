// Fake of expo-file-system's native module, using a temporary folder for each test file. It rejects what Android and iOS
// reject.

import { createHash } from "node:crypto";
import {
  appendFileSync,
  closeSync,
  cpSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  openSync,
  readdirSync,
  readFileSync,
  readSync,
  renameSync,
  rmSync,
  statSync,
  writeFileSync,
  writeSync,
} from "node:fs";
import { tmpdir } from "node:os";
import { basename, dirname, join } from "node:path";
import { fileURLToPath, pathToFileURL } from "node:url";

declare global {
  // Survives a restart of the app.
  var phoneFolder: string | undefined;
}
// Creates the folder only if there is none yet. A reloaded module finds the old one and with it
// all files, which is what makes a restart of the app testable.
globalThis.phoneFolder ??= mkdtempSync(join(tmpdir(), "veldo-phone-"));
const root = globalThis.phoneFolder;

/**
 * Creates the folder at once, as an app finds its folders in place at the start. The address ends
 * in a slash, so that names can be appended to it.
 */
const folderAddress = (name: string) => {
  mkdirSync(join(root, name), { recursive: true });
  return `${pathToFileURL(join(root, name)).href}/`;
};
export const documentDirectory = folderAddress("document");
export const cacheDirectory = folderAddress("cache");
export const bundleDirectory = folderAddress("bundle");
export const appleSharedContainers = {};
export const totalDiskSpace = 1e12;
export const availableDiskSpace = 1e11;

/** Content URIs of a folder that the user has picked on Android, and of its files. */
const lent = /^content:\/\/storage\/tree\/[^/]+(?:\/document\/[^/]+)?\/?$/;
const lentId = (uri: string) => decodeURIComponent(uri.replace(/\/$/, "").replace(/.*\//, ""));

/**
 * The content URI of another app's file on Android. It does not contain the file's name. Each file is in a folder of
 * its own.
 */
const given = /^content:\/\/given\/document\/document%3A(\w+)$/;
/** Android's shared storage, outside of the app's folders. */
const shared = "file:///storage/emulated/0";

/**
 * Turns each kind of address into a path in the temporary folder. The content addresses have to be
 * handled before the last line, because fileURLToPath accepts only file addresses.
 */
function pathOf(uri: string): string {
  const [, id] = given.exec(uri) ?? [];
  // The folder named by the id holds one file, so its first entry is the file that is meant.
  if (id) return join(root, "given", id, readdirSync(join(root, "given", id))[0] ?? "");
  if (uri.startsWith(shared))
    return fileURLToPath(uri.replace(shared, pathToFileURL(join(root, "shared")).href));
  // The id "primary:document/picked" becomes "document/picked" below the root, so a picked folder
  // can be one that the app also reaches as a file address.
  if (lent.test(uri)) return join(root, lentId(uri).replace("primary:", ""));
  // Android's URI class throws on these characters.
  if (/[\s[\]|^#?]/.test(uri)) throw new Error(`Illegal character in path: ${uri}`);
  return fileURLToPath(uri);
}
/**
 * For files outside of the app's folders, the system checks the read permission, which fails if the file does not
 * exist.
 */
function refuseUnknown(uri: string): void {
  if (uri.startsWith(shared) && !existsSync(pathOf(uri))) throw new Error("Missing 'READ' permission");
}
/**
 * Gives undefined for a missing entry instead of throwing, which the getters below turn into 0,
 * null or false. An illegal address still throws.
 */
const kindOf = (uri: string) => statSync(pathOf(uri), { throwIfNoEntry: false });

/** The folder that the user picks. */
export const pickDirectoryAsync = async () => ({ uri: "content://storage/tree/primary%3Adocument%2Fpicked" });

/**
 * Accepts file addresses only. For a missing entry isDirectory is null and not false, so that it
 * can be told from a file.
 */
export function info(uri: string) {
  if (!uri.startsWith("file:")) throw new Error('URI scheme is not "file"');
  const found = kindOf(uri);
  return { exists: !!found, isDirectory: found ? found.isDirectory() : null };
}

interface Relocation {
  overwrite?: boolean;
}

class Entry {
  constructor(public uri: string) {}
  validatePath() {}
  get size() {
    return kindOf(this.uri)?.size ?? 0;
  }
  get modificationTime() {
    return kindOf(this.uri)?.mtimeMs ?? null;
  }
  /**
   * A missing entry is an error, so callers have to check first. A folder is deleted with
   * everything in it.
   */
  delete() {
    if (!existsSync(pathOf(this.uri))) throw new Error("The entry does not exist");
    rmSync(pathOf(this.uri), { recursive: true });
  }
  copySync(destination: Entry, options: Relocation = {}) {
    const target = this.targetIn(destination, options);
    cpSync(pathOf(this.uri), target, { recursive: true });
    // The real module copies as many bytes as the stream reports, which is 0 for these files.
    if (given.test(this.uri)) writeFileSync(target, "");
  }
  async copy(destination: Entry, options?: Relocation) {
    this.copySync(destination, options);
  }
  moveSync(destination: Entry, options: Relocation = {}) {
    const target = this.targetIn(destination, options);
    // The target was cleared by targetIn before. The entry then takes on its new address, so the
    // same object goes on describing the moved file, whereas a copy leaves the address unchanged.
    renameSync(pathOf(this.uri), target);
    this.uri = pathToFileURL(target).href;
  }
  async move(destination: Entry, options?: Relocation) {
    this.moveSync(destination, options);
  }
  /**
   * Finds the final path of a copy or move and makes room for it. Moving "a.txt" to an existing
   * folder "b" gives "b/a.txt"; if "b" does not exist, the target is "b" itself.
   */
  private targetIn(destination: Entry, { overwrite }: Relocation): string {
    const path = pathOf(destination.uri).replace(/\/$/, "");
    const isInto = destination instanceof FileSystemDirectory && existsSync(path);
    const target = isInto ? join(path, basename(pathOf(this.uri))) : path;
    // Checked before anything is deleted, so a missing parent folder leaves the disk as it was.
    if (!existsSync(dirname(target))) throw new Error("The destination folder does not exist");
    if (existsSync(target)) {
      if (!overwrite) throw new Error("The destination exists already");
      // Deletes only the entry of the same name, not the folder into which it goes.
      rmSync(target, { recursive: true });
    }
    return target;
  }
}

export class FileSystemFile extends Entry {
  get exists() {
    return kindOf(this.uri)?.isFile() ?? false;
  }
  get type() {
    return "";
  }
  /**
   * Computed from the content at each access, so it follows every write.
   */
  get md5() {
    return createHash("md5").update(this.bytesSync()).digest("hex");
  }
  info() {
    const found = kindOf(this.uri);
    if (!found) return { exists: false, uri: this.uri };
    return { exists: true, uri: this.uri, size: found.size, modificationTime: found.mtimeMs };
  }
  /**
   * Leaves an empty file. With overwrite, the content of an existing one is lost; without
   * intermediates, a missing parent folder makes the write fail.
   */
  create({ intermediates, overwrite }: { intermediates?: boolean; overwrite?: boolean } = {}) {
    if (this.exists && !overwrite) throw new Error("The file exists already");
    if (intermediates) mkdirSync(dirname(pathOf(this.uri)), { recursive: true });
    writeFileSync(pathOf(this.uri), "");
  }
  write(content: string | Uint8Array, { append = false }: { append?: boolean } = {}) {
    // Without this check, writing to a new file in the shared storage would succeed here, though
    // the system refuses it. Such a file has to be made with createFile of its folder.
    refuseUnknown(this.uri);
    if (append) appendFileSync(pathOf(this.uri), content);
    else writeFileSync(pathOf(this.uri), content);
  }
  textSync() {
    return readFileSync(pathOf(this.uri), "utf8");
  }
  async text() {
    return this.textSync();
  }
  bytesSync() {
    return new Uint8Array(readFileSync(pathOf(this.uri)));
  }
  async bytes() {
    return this.bytesSync();
  }
  open(mode?: string) {
    // Every mode but "r" opens the file for reading and writing without emptying it. In both cases
    // it has to exist already.
    return new Handle(pathOf(this.uri), mode === "r" ? "r" : "r+");
  }
}

class Handle {
  /**
   * Reading and writing share this position, so a write after a read continues where the read
   * ended.
   */
  offset = 0;
  private readonly file: number;
  constructor(path: string, flags: string) {
    this.file = openSync(path, flags);
  }
  readBytes(length: number) {
    const bytes = new Uint8Array(length);
    const read = readSync(this.file, bytes, 0, length, this.offset);
    this.offset += read;
    // Near the end fewer bytes are read than requested. Reads of 4 from a file of 10 bytes give 4,
    // 4 and 2 bytes, and then an empty array.
    return bytes.slice(0, read);
  }
  writeBytes(bytes: Uint8Array) {
    this.offset += writeSync(this.file, bytes, 0, bytes.length, this.offset);
  }
  close() {
    closeSync(this.file);
  }
}

export class FileSystemDirectory extends Entry {
  /**
   * Adds up the files in all subfolders, because the size that the disk reports for a folder is
   * not that of its contents. An empty folder gives 0.
   */
  override get size(): number {
    const sizes = this.listAsRecords().map(({ isDirectory, uri }) =>
      isDirectory ? new FileSystemDirectory(uri).size : new FileSystemFile(uri).size,
    );
    return sizes.reduce((sum, size) => sum + size, 0);
  }
  get exists() {
    return kindOf(this.uri)?.isDirectory() ?? false;
  }
  info() {
    return { exists: this.exists, uri: this.uri, modificationTime: this.modificationTime };
  }
  create({ intermediates, idempotent }: { intermediates?: boolean; idempotent?: boolean } = {}) {
    // An existing folder is left as it is if the call is idempotent. Otherwise mkdirSync decides,
    // which throws unless intermediates is set.
    if (this.exists && idempotent) return;
    mkdirSync(pathOf(this.uri), { recursive: intermediates });
  }
  createFile(name: string) {
    refuseUnknown(this.uri);
    // The name is encoded, so "A #1.epub" becomes "A%20%231.epub". In the app's folders pathOf
    // would refuse the raw space and number sign.
    const uri = `${this.uri.replace(/\/$/, "")}/${encodeURIComponent(name)}`;
    writeFileSync(pathOf(uri), "");
    return new FileSystemFile(uri);
  }
  listAsRecords() {
    return readdirSync(pathOf(this.uri), { withFileTypes: true }).map((entry) => {
      const isDirectory = entry.isDirectory();
      // In a picked folder, the part after the tree is replaced and not extended. The file "a.txt"
      // in the tree "primary%3Ab" gets "/document/primary%3Ab%2Fa.txt" after the tree, and entries
      // of subfolders keep the same tree. Other entries get file addresses, with the temporary
      // path of the shared storage turned back into Android's.
      const address = lent.test(this.uri)
        ? `${this.uri.replace(/\/(document\/[^/]+\/?)?$/, "")}/document/${encodeURIComponent(`${lentId(this.uri)}/${entry.name}`)}`
        : pathToFileURL(join(pathOf(this.uri), entry.name)).href.replace(
            pathToFileURL(join(root, "shared")).href,
            shared,
          );
      // Folders are marked by a closing slash, which lentId and targetIn remove again before they
      // use the name.
      const uri = address + (isDirectory ? "/" : "");
      return { isDirectory, uri };
    });
  }
}
