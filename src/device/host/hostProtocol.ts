// What the app and its device host say to each other. Types only: both sides import them.

/** One change of what the host keeps for the app. Changes are applied in the order in which they were made. */
export type StoreChange =
  | { kind: "text"; name: string; text: string }
  | { kind: "remove"; name: string }
  /** One entry of an item that holds a JSON object; `json` null removes it. */
  | { kind: "entry"; name: string; key: string; json: string | null }
  /** A statement that changed a record table and is not in the table's image yet, and what is written with it. */
  | { kind: "statement"; table: string; sql: string; values: SqlValue[]; entries?: StoredEntry[] }
  /** The table's image holds every statement up to this number (null: forget them all). */
  | { kind: "imaged"; table: string; upTo: number | null }
  /** Takes the place of a change that was given up, so that the numbering has no gap. */
  | { kind: "nothing" };

/** One entry of an item that holds a JSON object. */
export interface StoredEntry {
  name: string;
  key: string;
  json: string;
}

export type SqlValue = string | number | null;

/** Everything that the app reads before its first line runs. */
export interface Boot {
  /** False when another window holds the library. */
  owned: boolean;
  /** Names this page towards the host. */
  pageId: string;
  /** Items as their texts. */
  texts: Record<string, string>;
  /** Items that are kept entry by entry. A line an entry: its key as JSON, a tab, and its JSON text. */
  objects: Record<string, string>;
  /** Items that are too large for a start, and how they are kept. Some of their entries may stand in `objects`. */
  late: Record<string, "text" | "entries">;
  system: SystemFacts;
  /** The address of the account server that the app was started with, if any. */
  accountServer?: string;
}

/** Either a text or entries, as in `Boot`; nothing when there is no such item. */
export interface StoredItem {
  text?: string;
  entries?: string;
}

/** A stretch of a large item's entries. */
export interface SomeEntries {
  lines: string;
  /** The number of the last one. */
  last: number;
}

export interface SystemFacts {
  os: string;
  osVersion: string;
  deviceName: string;
}

/** Page to host. Changes carry numbers that rise by one. */
export type PageMessage = { change: StoreChange; number: number } | { here: true };

/** Host to page. */
export type HostMessage =
  /** Everything up to this number is on the disk. For a statement, `statement` is its number in the table's log. */
  | { saved: number; statement?: number }
  /** This change could not be written; the host waits for it to come again. */
  | { failed: number; message: string }
  /** Is anybody there? A page that answers keeps the library. */
  | { ask: "here" }
  /** Another window has taken the library over. */
  | { taken: true }
  /** Files that were named at a later start, as addresses. */
  | { opened: string[] };

export interface FileInfo {
  exists: boolean;
  isFolder: boolean;
  /** Bytes; of a folder: everything below it, when asked for. */
  size: number;
  /** Last change in milliseconds. */
  modified: number;
  md5?: string;
}

export interface FolderEntry {
  name: string;
  isFolder: boolean;
  size: number;
  modified: number;
}

/** A file that a scan of the device found. */
export interface ScannedBook {
  name: string;
  /** Its address for the file layer. */
  path: string;
  /** Where it lies, as its owner knows the place. */
  folder: string;
  size: number;
  mtime: number;
  /** In lower case. */
  extension: string;
}

export interface ArchiveEntry {
  /** With its folders inside the archive. */
  name: string;
  size: number;
}

/** A file on its way into an archive. */
export interface PackedFile {
  /** With its folders inside the archive. */
  name: string;
  from: string;
  compress: boolean;
}

/** "tooLarge": it would fill the memory. */
export type FailureCode =
  "missing" | "exists" | "denied" | "full" | "tooLarge" | "unreachable" | "timeout" | "other";

export interface Failure {
  code: FailureCode;
  message: string;
}

/** A reply of an outside server; the body follows as bytes. */
export interface HttpReplyHead {
  status: number;
  statusText: string;
  headers: Record<string, string>;
  url: string;
}

export interface HttpRequestHead {
  method: string;
  url: string;
  headers: Record<string, string>;
  /** Milliseconds without an answer after which the request fails; 0: none. */
  timeout: number;
  followRedirects: boolean;
}

/** An upload's body: a stretch of a file between two texts. */
export interface UploadShape {
  before: string;
  offset: number;
  length: number;
  after: string;
}

export interface TransferProgress {
  done: number;
  /** 0 when the other side does not say. */
  total: number;
}

export interface DeviceVoice {
  identifier: string;
  name: string;
  /** A language tag. */
  language: string;
}

export interface SpeechOrder {
  text: string;
  /** Empty: any voice of the language. */
  voiceId: string;
  language: string;
  /** 1 is normal, for both. */
  rate: number;
  pitch: number;
}

/** A file server, and who logs in there. */
export interface RemoteLogin {
  protocol: "sftp" | "ftp" | "smb";
  host: string;
  port: number;
  username: string;
  password: string;
}

/** `path` and `to` lead from the server's root, where the first name of SMB is the share; `file` is on the device. */
export type RemoteOrder =
  | { verb: "list" | "makeFolder" | "remove"; path: string }
  | { verb: "upload" | "download"; path: string; file: string }
  | { verb: "rename"; path: string; to: string };

export interface RemoteEntry {
  name: string;
  size: number;
  type: "file" | "folder";
  /** As the server words it. */
  modified: string;
}

/** "changedKey": the server is not the one that was met at first. "unavailable": this device lacks the protocol. */
export type RemoteTrouble =
  "refused" | "unreachable" | "full" | "missing" | "changedKey" | "unavailable" | "other";

/** What is wrong at the server is an answer, so that nobody takes it for a failure of the device. */
export type RemoteReply = { entries: RemoteEntry[] } | { trouble: RemoteTrouble; message: string };
