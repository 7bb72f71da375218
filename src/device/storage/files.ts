// The app's files. An address begins with one of the folders below and has percent-encoded segments (`join` makes
// them). A write is complete or has not happened; a failure is a `DeviceError` whose code tells what went wrong.

import { callHost, callHostRaw, host } from "../host/host";
import { followProgress } from "../host/hostProgress";
import type {
  FileInfo,
  FolderEntry,
  HttpReplyHead,
  HttpRequestHead,
  TransferProgress,
} from "../host/hostProtocol";
import { joinAddress } from "./joinAddress";

export type { FileInfo, FolderEntry, TransferProgress };

export const documentDirectory = "file:///documents/";
export const cacheDirectory = "file:///cache/";
/** Read-only: what the app was shipped with. */
export const assetDirectory = "file:///assets/";

/** Piece sizes for request bodies. Larger pieces would block the screen. */
const CHARACTERS_AT_ONCE = 200_000;
const BYTES_AT_ONCE = 1 << 20;
/** Limited, because the host is blocked while it moves files. */
const MOVES_AT_ONCE = 500;

export interface DownloadOptions {
  headers?: Record<string, string>;
  method?: string;
  onProgress?: (progress: TransferProgress) => void;
  signal?: AbortSignal;
}

export const files = {
  join: joinAddress,

  /** Whether it lies in one of the app's own folders. */
  isOwn: (path: string): boolean =>
    [documentDirectory, cacheDirectory, assetDirectory].some((folder) =>
      decodeURIComponent(new URL(path).pathname).startsWith(new URL(folder).pathname),
    ),

  info: (path: string, options: { md5?: boolean; total?: boolean } = {}): Promise<FileInfo> =>
    callHost("files/info", { path, ...options }),

  /** Of a file or a stretch of it, in lower-case hexadecimal. */
  digest: (path: string, algorithm: "md5" | "sha1", offset = 0, length?: number): Promise<string> =>
    callHost("files/digest", { path, algorithm, offset, length }),

  list: (path: string): Promise<FolderEntry[]> => callHost("files/list", { path }),
  /** The names in a folder, unsorted. Much faster than `list`. */
  names: (path: string): Promise<string[]> => callHost("files/names", { path }),

  async readBytes(path: string, offset = 0, length?: number): Promise<Uint8Array> {
    const reply = await callHostRaw("files/read", { path, offset, length });
    return new Uint8Array(await reply.arrayBuffer());
  },

  async readText(path: string): Promise<string> {
    return new TextDecoder().decode(await files.readBytes(path));
  },

  async write(path: string, content: string | Uint8Array<ArrayBuffer> | Blob): Promise<void> {
    const body = content instanceof Blob ? content : await blobOf(content);
    await callHost("files/write", { path }, { body });
  },

  append: (path: string, content: string | Uint8Array<ArrayBuffer>): Promise<void> =>
    callHost("files/append", { path }, { body: content, isOnce: true }),

  makeFolder: (path: string): Promise<void> => callHost("files/makeFolder", { path }),
  /** Removes a file, or a folder with its contents. Does nothing if it does not exist. */
  remove: (path: string): Promise<void> => callHost("files/remove", { path }),
  /** Removes many files or folders in one call. */
  removeAll: (paths: readonly string[]): Promise<void> => callHost("files/removeAll", { paths }),
  copy: (from: string, to: string): Promise<void> => callHost("files/copy", { from, to }),
  /** Copies a file that another app hands over into a new folder, under the name that it has there. Answers that name. */
  async takeIn(address: string, folder: string): Promise<string> {
    const name = decodeURIComponent(address.slice(address.lastIndexOf("/") + 1));
    await files.copy(address, files.join(folder, name));
    return name;
  },
  move: (from: string, to: string): Promise<void> => callHost("files/move", { from, to }, { isOnce: true }),
  /** Moves many files, in order, and stops at the first failure. */
  async moveAll(moves: readonly { from: string; to: string }[]): Promise<void> {
    for (let at = 0; at < moves.length; at += MOVES_AT_ONCE)
      await callHost("files/moveAll", { moves: moves.slice(at, at + MOVES_AT_ONCE) }, { isOnce: true });
  },
  unzip: (from: string, to: string): Promise<void> => callHost("files/unzip", { from, to }),

  /** Downloads a URL to a file. A status outside 200 to 299 leaves no file. */
  async download(url: string, to: string, options: DownloadOptions = {}): Promise<HttpReplyHead> {
    const { headers = {}, method = "GET", onProgress, signal } = options;
    const head: HttpRequestHead = { url, method, headers, timeout: 0, followRedirects: true };
    const reply = await callHostRaw("http/download", { ...head, to }, { signal, isOnce: method !== "GET" });
    return followProgress(reply, onProgress);
  },

  /** The URL under which the app's page can load the file as an image, sound or font. */
  pageAddress(path: string): string {
    const { address, key } = host();
    return `${address}/files/${path.replace(/^file:\/\/\//, "")}?key=${key}`;
  },
};

/** Copies the content into a blob in pieces: a large body in one piece would block the page. */
async function blobOf(content: string | Uint8Array<ArrayBuffer>): Promise<Blob> {
  const pieces: Blob[] = [];
  for (let at = 0; at < content.length; ) {
    if (at > 0) await new Promise((resolve) => setTimeout(resolve, 0));
    const start = at;
    if (typeof content === "string") {
      at += CHARACTERS_AT_ONCE;
      // Does not split a surrogate pair.
      if (/[\ud800-\udbff]/.test(content.charAt(at - 1))) at++;
      pieces.push(new Blob([content.slice(start, at)]));
    } else {
      at += BYTES_AT_ONCE;
      pieces.push(new Blob([content.subarray(start, at)]));
    }
  }
  return new Blob(pieces);
}
