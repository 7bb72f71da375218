// The app's files on a phone. What `files.ts` promises holds here too.

import { applicationId } from "expo-application";
import { Directory, File, Paths } from "expo-file-system";
import { unzip } from "react-native-zip-archive";
import { DeviceError } from "../deviceError";
import type { FileInfo, FolderEntry, HttpReplyHead } from "../host/hostProtocol";
import { joinBytes } from "../joinBytes";
import { LARGEST_FILE, tooLarge } from "../largest";
import { request } from "../network/http";
import { endedEarly, piecesOfBody } from "../network/http.native";
import { entryAddress, isOwn, ownAddress, plainPath, readableAddress } from "./addresses.native";
import { copyFile, digestOf, fillCopy, piecesOf } from "./fileBytes.native";
import type { DownloadOptions } from "./files";
import { removeHanded } from "./handedCopies.native";
import { joinAddress } from "./joinAddress";
import { putInPlace, writeWhole } from "./wholeFiles.native";

export { assetDirectory, cacheDirectory, documentDirectory } from "./addresses.native";

/**
 * Reads find their file through `existing`, or `readableAddress` in `info`, while writes go
 * through `ownAddress`, `entryAddress` or `writeWhole`. What returns a promise runs inside
 * `orFailure`, so that callers meet a `DeviceError` or an `AbortError`.
 */
export const files = {
  /** Android's storage names what lies in a folder that a person has picked by its whole path. */
  join(folder: string, ...names: string[]): string {
    // A picked folder itself has no document part, so its tree id serves as the place; a folder
    // below it has one, which wins.
    const [, tree, picked, place = picked] =
      /^(content:\/\/[^/]+\/tree\/([^/]+))(?:\/document\/([^/]+))?\/?$/.exec(folder) ?? [];
    if (!tree || !place) return joinAddress(folder, ...names);
    const below = joinAddress("", ...names).replaceAll("/", "%2F");
    // A place that ends with `%3A` is the root of a storage, where no slash follows the colon:
    // `primary%3A` and `a.epub` make `primary%3Aa.epub`, but `primary%3ABooks` makes
    // `primary%3ABooks%2Fa.epub`.
    return `${tree}/document/${place}${place.endsWith("%3A") ? below.slice("%2F".length) : below}`;
  },

  /** Whether it lies among the app's own things, however it is named. What the system lays into an inbox is not its own. */
  isOwn(path: string): boolean {
    // The app's own ways to lend files to others.
    if (path.startsWith(`content://${applicationId}.`)) return true;
    // iOS names the same folder with and without `/private`. It is cut from both sides, or the
    // comparison below would miss.
    const place = plainPath(path).replace(/^\/private/, "");
    const home = plainPath(Paths.document.parentDirectory.uri).replace(/^\/private/, "");
    const isInside = place.startsWith(home) || place.includes(`/${applicationId}/`);
    // The bare `isOwn` is the imported function, not this method. The inbox exception applies only
    // to what the method found by itself, and only to what lies directly in the inbox.
    return isOwn(path) || (isInside && !/inbox\/[^/]+$/i.test(place));
  },

  info: (path: string, { md5, total }: { md5?: boolean; total?: boolean } = {}) =>
    orFailure(async (): Promise<FileInfo> => {
      const address = await readableAddress(path);
      const found = infoOf(address);
      if (!found.exists) return found;
      // Only `total` makes the system add up a folder. A wish for `md5` has no effect on one.
      if (found.isFolder) return { ...found, size: total ? (new Directory(address).size ?? 0) : 0 };
      if (!md5) return found;
      // The system may close another app's file while it is read in pieces.
      const whole = isLent(address) ? new File(address).md5 : await digestOf(address, "md5");
      return { ...found, md5: whole ?? undefined };
    }),

  digest: (path: string, algorithm: "md5" | "sha1", offset = 0, length?: number) =>
    orFailure(async () => digestOf(await existing(path), algorithm, offset, length)),

  list: (path: string) =>
    orFailure(async (): Promise<FolderEntry[]> => {
      const entries = new Directory(await existing(path)).list().map((entry) => {
        return { name: entry.name, ...factsOf(entry) };
      });
      // Compares by character codes, not by language, so "Z" comes before "a".
      return entries.sort((a, b) => (a.name < b.name ? -1 : 1));
    }),

  // Leaves out the `info()` call that `list` makes for each file.
  names: (path: string) =>
    orFailure(async () => new Directory(await existing(path)).list().map(({ name }) => name)),

  readBytes: (path: string, offset = 0, length?: number) =>
    orFailure(async (): Promise<Uint8Array> => {
      const address = await existing(path);
      // The whole file is measured before it is loaded. A `length` of 0 is not the whole file: it
      // goes on below and gets no pieces.
      if (offset === 0 && length === undefined) return notTooLarge(address).bytes();
      const pieces: Uint8Array[] = [];
      // A stretch may reach past the end: 20 bytes from offset 10 of a file of 15 bytes give 5.
      for await (const piece of piecesOf(address, offset, length)) pieces.push(piece);
      return joinBytes(pieces);
    }),

  readText: (path: string) => orFailure(async () => notTooLarge(await existing(path)).text()),

  write: (path: string, content: string | Uint8Array<ArrayBuffer> | Blob) =>
    orFailure(async () => {
      // Done before `writeWhole` starts, so a blob that cannot be read does not touch the target.
      const plain = content instanceof Blob ? new Uint8Array(await content.arrayBuffer()) : content;
      await writeWhole(path, (part) => part.write(plain));
    }),

  append: (path: string, content: string | Uint8Array<ArrayBuffer>) =>
    orFailure(async () => {
      const file = new File(ownAddress(path));
      if (!file.exists) file.create({ intermediates: true });
      file.write(content, { append: true });
    }),

  makeFolder: (path: string) =>
    orFailure(async () => new Directory(ownAddress(path)).create({ intermediates: true, idempotent: true })),

  remove: (path: string) => orFailure(async () => removeNow(path)),

  removeAll: (paths: readonly string[]) =>
    orFailure(async () => {
      // Goes in order and passes over what does not exist. After a failure the earlier ones stay
      // removed and the later ones stay in place.
      for (const path of paths) removeNow(path);
    }),

  copy: (from: string, to: string) =>
    orFailure(async () => {
      const source = new File(await existing(from));
      await writeWhole(to, (part) => copyFile(source, part));
    }),

  /** On Android the address says nothing of the name. The system asks the other app for it when it copies into a folder. */
  takeIn: (address: string, folder: string) =>
    orFailure(async (): Promise<string> => {
      const source = new File(await existing(address));
      const target = new Directory(ownAddress(folder));
      // Not `idempotent`, so a folder that is already there is a failure. The next steps need an
      // empty one, because they take its first entry for the copy.
      target.create({ intermediates: true });
      await source.copy(target);
      const [copy] = target.list();
      if (!(copy instanceof File))
        throw new DeviceError({ code: "missing", message: "The file has no name that can be kept" });
      await fillCopy(source, copy);
      // Has to come last, because it may delete the source that `fillCopy` still reads. If the
      // deletion fails, there is only a warning and the name is still returned.
      removeHanded(address);
      return copy.name;
    }),

  move: (from: string, to: string) => orFailure(async () => moveNow(from, to)),

  moveAll: (moves: readonly { from: string; to: string }[]) =>
    orFailure(async () => {
      // Earlier moves are not undone when a later one fails.
      for (const { from, to } of moves) moveNow(from, to);
    }),

  unzip: (from: string, to: string) =>
    orFailure(async () => {
      await unzip(plainPath(await existing(from)), plainPath(ownAddress(to)));
    }),

  download: (
    url: string,
    to: string,
    { headers, method, onProgress, signal }: DownloadOptions = {},
  ): Promise<HttpReplyHead> =>
    orFailure(async () => {
      // Takes the body and its readers out, so that `head` is plain data for the caller.
      const { stream, text, json, bytes, ...head } = await request({ url, headers, method, signal });
      // Another status is an answer, not a failure, so callers must look at `status`. The target
      // is not touched, and the unread body is cancelled.
      if (head.status < 200 || head.status > 299) {
        await stream?.cancel();
        return head;
      }
      const total = Number(head.headers["content-length"]) || 0;
      await writeWhole(to, async (part) => {
        part.create();
        const handle = part.open();
        try {
          let done = 0;
          for await (const piece of piecesOfBody(stream, signal)) {
            handle.writeBytes(piece);
            done += piece.length;
            // A `total` of 0 means that the length is unknown. For an encoded body `done` need not
            // end at `total`.
            onProgress?.({ done, total });
          }
        } finally {
          handle.close();
        }
        // An encoded body has another length than the file.
        const isWhole = !total || head.headers["content-encoding"] || part.size === total;
        // With 1000 bytes announced and 600 in the part, this throws. It must happen inside the
        // callback, so that `writeWhole` learns of it before it takes the part for finished.
        if (!isWhole) throw endedEarly();
      });
      return head;
    }),

  /** An address that a picture, a sound or a font can be loaded from. */
  pageAddress: (path: string): string => (isOwn(path) ? ownAddress(path) : path),
};

/** Another app's, or in a folder that a person has picked on Android. */
const isLent = (address: string) => address.startsWith("content://");

function kindOf(address: string): { exists: boolean; isDirectory: boolean | null } {
  if (!isLent(address)) return Paths.info(address);
  // A lent address without `/tree/` is never tried as a folder. One with it can still be a file,
  // which the next line finds out.
  const isDirectory = address.includes("/tree/") && new Directory(address).exists;
  return { exists: isDirectory || new File(address).exists, isDirectory };
}

function infoOf(address: string): FileInfo {
  const { exists, isDirectory } = kindOf(address);
  if (!exists) return { exists: false, isFolder: false, size: 0, modified: 0 };
  return { exists: true, ...factsOf(isDirectory ? new Directory(address) : new File(address)) };
}

function factsOf(entry: Directory | File): Omit<FolderEntry, "name"> {
  // For a folder the system would add up all that is in it, which can take minutes.
  if (entry instanceof Directory) return { isFolder: true, size: 0, modified: 0 };
  // What the system leaves out becomes 0, so both values are always numbers.
  const { size, modificationTime } = entry.info();
  return { isFolder: false, size: size ?? 0, modified: Math.round(modificationTime ?? 0) };
}

/**
 * Gives a missing file its own code. The system's message about it would probably end as `other`
 * in `orFailure`.
 */
async function existing(path: string): Promise<string> {
  const address = await readableAddress(path);
  if (!kindOf(address).exists) throw new DeviceError({ code: "missing", message: "There is no such file" });
  return address;
}

function notTooLarge(address: string): File {
  const file = new File(address);
  if (file.size > LARGEST_FILE) throw tooLarge("The file");
  return file;
}

/**
 * What does not exist becomes a `File`, so callers have to ask for `exists` before they use it.
 */
const entryAt = (address: string) =>
  kindOf(address).isDirectory ? new Directory(address) : new File(address);

function removeNow(path: string): void {
  const entry = entryAt(entryAddress(path));
  if (entry.exists) entry.delete();
}

function moveNow(from: string, to: string): void {
  const source = entryAt(entryAddress(from));
  if (!source.exists) throw new DeviceError({ code: "missing", message: "There is no such file" });
  if (source instanceof File) {
    putInPlace(source, to);
    return;
  }
  const target = new Directory(entryAddress(to));
  // The folder above the target has to be there before the move, and often is already.
  target.parentDirectory.create({ intermediates: true, idempotent: true });
  source.moveSync(target);
}

/** What the system says becomes a `DeviceError`. */
async function orFailure<Result>(act: () => Promise<Result>): Promise<Result> {
  try {
    // The `await` is needed: without it a rejected promise would leave the function past the
    // `catch`.
    return await act();
  } catch (error) {
    // These keep their identity, so that "missing" stays "missing" and a caller can tell a
    // cancelled download from a failed one.
    if (error instanceof DeviceError || (error instanceof Error && error.name === "AbortError")) throw error;
    const message = error instanceof Error ? error.message : String(error);
    // The first match wins: "ENOSPC" gives `full`, "EACCES" gives `denied`, and a message with
    // none of these words gives `other`.
    const code = /ENOSPC|no space|disk is full|out of space/i.test(message)
      ? "full"
      : /permission|EACCES|EPERM/i.test(message)
        ? "denied"
        : "other";
    throw new DeviceError({ code, message }, error);
  }
}
