// The 115 drive. An upload sends the file's hash, may have to prove that the device holds the file, and posts content
// that the service does not have to its object storage. Failures arrive as status 200 with a false `state`.

import { hmac } from "@noble/hashes/hmac.js";
import { sha1 } from "@noble/hashes/legacy.js";
import { utf8ToBytes } from "@noble/hashes/utils.js";
import { files } from "@/device/storage/files";
import { arrayBufferToBase64, Base64 } from "../../util/base64";
import { dig, listAt, textAt } from "../../util/dig";
import {
  baseFolderOf,
  type DownloadTarget,
  type DriveClient,
  DriveError,
  type DriveFileInfo,
  type DriveSetup,
  type DriveTrouble,
  fieldOf,
  segmentsOf,
} from "../driveClient";
import { type DriveHttp, statusError } from "../driveHttp";
import { wrongSize } from "../services/byteRanges";
import { FolderIds } from "../services/folderIds";
import { replaceNamesakes } from "../services/replaceNamesakes";
import {
  absolutePath,
  authUrlOf,
  bearer,
  type Fields,
  isoTimeOf,
  mimeTypeOf,
  needed,
  notFound,
  placeOf,
  ServiceApi,
} from "../services/serviceApi";

const API = "https://proapi.115.com/open";
const PAGE_SIZE = 1_150;
/**
 * 131,072 bytes, the length of the file's beginning that is hashed separately as `preid`.
 */
const PRE_SIZE = 128 * 2 ** 10;
/** An upload's `status`. */
const COMPLETE = "2";
/**
 * With one of these, `upload/init` has to be called a second time with the hash of a range that
 * the service chooses.
 */
const challenged = ["6", "7", "8"];

const isFolder = (entry: unknown) => textAt(entry, "fc") === "0";

/**
 * Folders and files are looked up by path but listed, filled and deleted by id. `post` and
 * `dataOf` turn a declined request into a `Declined` error, which `getFolderInfo` examines to tell
 * a missing file from a passing failure. Uploading and deleting rely on that difference.
 */
export class YiyiwuUtil implements DriveClient {
  private readonly http: DriveHttp;
  private readonly api: ServiceApi;
  private readonly baseFolder: string;
  private readonly folders = new FolderIds("0", (parent, name) => this.findOrMakeFolder(parent, name));

  constructor({ record, http }: DriveSetup) {
    this.http = http;
    // The pattern finds these two codes in a reply's text and reports them as `busy`. The `\b`
    // keeps a longer code such as 4060 from matching.
    this.api = new ServiceApi(http, bearer(fieldOf(record, "access_token")), [
      [/"code":\s*(406|770004)\b/, "busy"],
    ]);
    this.baseFolder = baseFolderOf(record);
  }

  async listFileInfos(folder: string): Promise<DriveFileInfo[]> {
    const entries = await this.entriesOf(await this.folders.idOf(segmentsOf(this.baseFolder, folder)));
    return entries.map((entry) => ({
      name: textAt(entry, "fn"),
      size: Number(textAt(entry, "fs")),
      type: isFolder(entry) ? "folder" : "file",
      modified: isoTimeOf(textAt(entry, "upt")),
    }));
  }

  async uploadFile(from: string, remotePath: string): Promise<void> {
    const { folder, name } = placeOf(this.baseFolder, remotePath);
    const folderId = await this.folders.idOf(folder);
    // Several files can have the same name in one folder, so an upload replaces nothing by itself:
    // the older ones are found and removed by their ids.
    await replaceNamesakes({
      find: () => this.idsAt(folder, name, folderId),
      upload: () => this.create(from, folderId, name),
      remove: (id) => this.post("ufile/delete", { file_ids: id }),
    });
  }

  async downloadFile(remotePath: string, target: DownloadTarget): Promise<void> {
    const { folder, name } = placeOf(this.baseFolder, remotePath);
    const file = await this.getFolderInfo(folder, name);
    if (!file) throw notFound(remotePath);
    const byId = await this.post("ufile/downurl", {
      pick_code: needed(textAt(file, "pick_code"), "pick code"),
    });
    // The reply is an object with one key per file. Taking the first value avoids relying on the
    // key, and an empty reply ends in the error of `needed`.
    const url = needed(textAt(Object.values(byId ?? {}), 0, "url", "url"), "download address");
    await this.http.download({ url }, target);
    const size = Number(textAt(file, "size_byte"));
    // A download that broke off is noticed by its length. If the service gives no size, or 0,
    // there is nothing to compare with.
    if (size > 0 && (await files.info(target.path)).size !== size) throw wrongSize();
  }

  async deleteFile(remotePath: string): Promise<void> {
    const { folder, name } = placeOf(this.baseFolder, remotePath);
    // Removes each file of this name, so that no older copy comes to light. If there is none,
    // nothing is sent and nothing fails.
    for (const id of await this.idsAt(folder, name)) await this.post("ufile/delete", { file_ids: id });
  }

  getAuthUrl(redirectUri: string): string {
    return authUrlOf("yiyiwu", redirectUri);
  }

  private async create(from: string, folderId: string, name: string): Promise<void> {
    const file = {
      file_name: name,
      file_size: (await files.info(from)).size,
      target: `U_1_${folderId}`,
      fileid: await files.digest(from, "sha1"),
      preid: await files.digest(from, "sha1", 0, PRE_SIZE),
      topupload: 0,
    };
    // The reply has one of three outcomes: the service has the content, it wants a proof, or it
    // names the place to which the content must be posted.
    let state = await this.post("upload/init", file);
    if (challenged.includes(textAt(state, "status"))) {
      // The new reply replaces the first, because the status and the storage place used below have
      // to come from the accepted request.
      state = await this.post("upload/init", { ...file, ...(await handleSecondAuth(from, state)) });
    }
    if (textAt(state, "status") === COMPLETE) {
      return console.info(`File ${name} uploaded successfully via instant upload.`);
    }
    const credentials = dataOf(await this.api.json(`${API}/upload/get_token`));
    const { url, fields } = signedPost(state, credentials);
    const form = { field: "file", filename: name, type: mimeTypeOf(name), fields };
    const reply = await this.api.upload(from, { url, method: "POST", form });
    // The object storage reports the new file to the drive, and passes on the drive's reply.
    const isDeclined = /"state"\s*:\s*false/.test(reply.text());
    // The status alone is not enough: the storage can answer 200 while the drive has declined the
    // file, which only the text shows.
    if (isDeclined || ![200, 204].includes(reply.status)) throw statusError(reply.status, reply.text());
  }

  /** An interrupted replacement leaves two files of one name, and only a listing shows both. */
  private async idsAt(folder: string[], name: string, folderId?: string): Promise<string[]> {
    // A name that does not exist, as with a new file, spares the listing of the whole folder.
    if (!(await this.getFolderInfo(folder, name))) return [];
    return (await this.entriesOf(folderId ?? (await this.folders.idOf(folder))))
      .filter((entry) => dig(entry, "fn") === name && !isFolder(entry))
      .map((entry) => needed(textAt(entry, "fid"), "file id"));
  }

  private async entriesOf(cid: string): Promise<unknown[]> {
    const entries: unknown[] = [];
    // The offset counts the entries received, not the pages: after a page of 1,000 the next
    // request starts at 1,000, although 1,150 were asked for. Without a `count` the comparison is
    // with NaN and is never true, so reading goes on until an empty page. As 0 it would end after
    // the first.
    for (let isWhole = false; !isWhole; ) {
      const query = { offset: entries.length, limit: PAGE_SIZE, cur: 1, show_dir: 1, cid };
      const page = await this.api.json(`${API}/ufile/files`, { query });
      const more = listAt(dataOf(page));
      entries.push(...more);
      // A page may be shorter than requested.
      isWhole = more.length === 0 || entries.length >= Number(textAt(page, "count") || Number.NaN);
    }
    return entries;
  }

  private async findOrMakeFolder(parent: string[], name: string): Promise<string> {
    const folder =
      (await this.getFolderInfo(parent, name)) ??
      (await this.post("folder/add", { pid: await this.folders.idOf(parent), file_name: name }));
    return needed(textAt(folder, "file_id"), "folder id");
  }

  /** Of a file or a folder; undefined when it does not exist. */
  private async getFolderInfo(parent: string[], name: string): Promise<unknown> {
    try {
      const info = await this.post("folder/get_info", { path: absolutePath(...parent, name) });
      // The details may come as a list. An empty one gives undefined, the same as a missing file.
      return Array.isArray(info) ? info[0] : info;
    } catch (error) {
      // Only a reply in which the service itself declines can mean a missing file. Network trouble
      // or a refused sign-in says nothing about it.
      if (!(error instanceof Declined) || error.trouble === "refused") throw error;
      // The service reports a missing file like a temporary failure. Listing the parent folder tells which it is.
      const last = parent.at(-1);
      // For `a.db` in `books/busy`, the id of `busy` is looked up in `books`, and its entries are
      // searched for `a.db`. If that look-up is declined as well, the same happens one level
      // higher, at the latest with the top folder, whose id is 0. A missing parent leaves no
      // entries, so the file is missing too.
      const above =
        last === undefined ? { file_id: "0" } : await this.getFolderInfo(parent.slice(0, -1), last);
      const entries = above ? await this.entriesOf(needed(textAt(above, "file_id"), "folder id")) : [];
      // The name is there, so the failure was a passing one. Returning undefined would let an
      // upload create a second file beside it.
      if (entries.some((entry) => dig(entry, "fn") === name)) throw error;
      return undefined;
    }
  }

  private async post(action: string, fields: Fields): Promise<unknown> {
    const body = new FormData();
    // Empty texts are left out of the form, while a 0 such as `topupload` is sent.
    for (const [name, value] of Object.entries(fields)) if (value !== "") body.append(name, String(value));
    return dataOf(await this.api.json(`${API}/${action}`, { body }));
  }
}

/**
 * A class of its own separates what the service declines from the other drive errors.
 */
class Declined extends DriveError {}

function dataOf(reply: unknown): unknown {
  const state = dig(reply, "state");
  // A reply without any `state` counts as a success.
  if (state !== false && state !== 0) return dig(reply, "data");
  const [code, message] = [textAt(reply, "code"), textAt(reply, "message")];
  const trouble: DriveTrouble = code.startsWith("401")
    ? "refused"
    : message.includes("空间不足")
      ? "full"
      : "other";
  throw new Declined(trouble, `code ${code} ${message}`);
}

/** The hash of the byte range that the service asks about. */
async function handleSecondAuth(path: string, state: unknown): Promise<Fields> {
  // `10-19` includes both ends, so it starts at 10 and is 19 - 10 + 1 = 10 bytes long. The parts
  // are still texts here, which is why `0-0`, a single byte, passes the check below.
  const [, first, last] = /^(\d+)-(\d+)$/.exec(textAt(state, "sign_check")) ?? [];
  if (!last) throw new DriveError("other", "No sign_check provided for second authentication");
  const digest = await files.digest(path, "sha1", Number(first), Number(last) - Number(first) + 1);
  return {
    pick_code: textAt(state, "pick_code"),
    sign_key: textAt(state, "sign_key"),
    sign_val: digest.toUpperCase(),
  };
}

/** The object storage's upload address, and the form fields that authorise the upload. */
function signedPost(state: unknown, credentials: unknown): { url: string; fields: Record<string, string> } {
  const [bucket, key] = [needed(textAt(state, "bucket"), "bucket"), textAt(state, "object")];
  const endpoint = needed(textAt(credentials, "endpoint"), "storage address");
  // The signature is computed over this encoded text, so exactly the same text has to be sent as
  // `policy`.
  const policy = Base64.encode(generateOSSPolicy(bucket, key, textAt(credentials, "Expiration")));
  const secret = utf8ToBytes(textAt(credentials, "AccessKeySecret"));
  const callback = textAt(state, "callback", "callback");
  // The callback's variables become form fields of their own, with their values as text. Without a
  // callback, neither it nor the variables are sent.
  const variables: object = JSON.parse(textAt(state, "callback", "callback_var") || "{}");
  return {
    url: endpoint.includes(bucket) ? endpoint : `https://${bucket}.${endpoint.replace(/^https?:\/\//, "")}`,
    fields: {
      key,
      policy,
      OSSAccessKeyId: textAt(credentials, "AccessKeyId"),
      signature: arrayBufferToBase64(hmac(sha1, secret, utf8ToBytes(policy))),
      "x-oss-security-token": textAt(credentials, "SecurityToken"),
      success_action_status: "200",
      ...(callback && {
        callback: Base64.encode(callback),
        ...Object.fromEntries(Object.entries(variables).map(([name, value]) => [name, String(value)])),
      }),
    },
  };
}

/** `expiration` follows the service's clock, which may differ from this device's. */
function generateOSSPolicy(bucket: string, key: string, expiration: string): string {
  // The form is good for this bucket and key only, and for at most 2 ** 30 = 1,073,741,824 bytes;
  // the storage turns down a larger file. The device's own time, plus one hour, is used only if
  // the service names no expiration.
  return JSON.stringify({
    expiration: expiration || new Date(Date.now() + 3_600_000).toISOString(),
    conditions: [
      { bucket },
      { key },
      ["starts-with", "$success_action_status", "2"],
      ["content-length-range", 0, 2 ** 30],
    ],
  });
}
