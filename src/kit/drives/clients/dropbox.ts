// Dropbox. The app's folder there is the root of every path.

import { files } from "@/device/storage/files";
import { dig, listAt, textAt } from "../../util/dig";
import {
  type DownloadTarget,
  type DriveClient,
  type DriveFileInfo,
  type DriveSetup,
  fieldOf,
} from "../driveClient";
import type { DriveHttp, DriveReply } from "../driveHttp";
import { type ByteRange, byteRangesOf } from "../services/byteRanges";
import { absolutePath, authUrlOf, bearer, needed, ServiceApi, unlessMissing } from "../services/serviceApi";

/**
 * Calls that only exchange JSON go to this host, while file contents go through the content host
 * below.
 */
const API = "https://api.dropboxapi.com/2/files";
const CONTENT = "https://content.dropboxapi.com/2/files";
/** The largest file that goes up in one request. */
const REQUEST_LIMIT = 150 * 2 ** 20;
/** Larger files go up in parts of this size, which must be a multiple of 4 MiB. */
const PIECE_SIZE = 72 * 2 ** 20;

/**
 * Listing and deleting send their arguments as a JSON body. Transfers have the bytes as their
 * body, so their arguments travel in a header that headersWith builds.
 */
export class DropboxUtil implements DriveClient {
  private readonly http: DriveHttp;
  private readonly api: ServiceApi;

  constructor({ record, http }: DriveSetup) {
    this.http = http;
    this.api = new ServiceApi(http, bearer(fieldOf(record, "access_token")), [
      [/path\/not_found/, "missing"],
      [/insufficient_space/, "full"],
    ]);
  }

  /**
   * The service hands out a long folder in pages. Entries are gathered until `has_more` is false,
   * so the caller gets the whole folder or an error.
   */
  async listFileInfos(folder: string): Promise<DriveFileInfo[]> {
    // The root's path is empty, not a slash.
    const json = { path: folder && absolutePath(folder), limit: 2_000 };
    // Only this first request is wrapped in unlessMissing. A failure on a later page rejects the
    // call, so a partial list is not returned as if it were complete.
    let page = await unlessMissing(this.api.json(`${API}/list_folder`, { json }));
    const entries = [...listAt(page, "entries")];
    while (dig(page, "has_more")) {
      const cursor = needed(textAt(page, "cursor"), "cursor");
      page = await this.api.json(`${API}/list_folder/continue`, { json: { cursor } });
      entries.push(...listAt(page, "entries"));
    }
    return entries.map((entry) => ({
      name: textAt(entry, "name"),
      size: Number(textAt(entry, "size")),
      type: dig(entry, ".tag") === "folder" ? "folder" : "file",
      modified: textAt(entry, "client_modified"),
    }));
  }

  async uploadFile(from: string, remotePath: string): Promise<void> {
    // With "overwrite", sending a file again replaces the one at that path.
    const commit = { path: absolutePath(remotePath), mode: "overwrite", autorename: true, mute: false };
    const { size } = await files.info(from);
    // The limit is inclusive: a file of exactly 150 MiB still goes up whole, without a session.
    if (size <= REQUEST_LIMIT) return void (await this.send(from, "upload", commit));
    // A full piece can be assumed here, because the file is larger than 150 MiB and so has at
    // least three pieces.
    const first = { offset: 0, length: PIECE_SIZE };
    const reply = await this.send(from, "upload_session/start", {}, first);
    const session_id = needed(textAt(reply.json(), "session_id"), "upload session");
    // The first range went up with the start request. A file of 200 MiB continues with an append
    // at offset 72 MiB and finishes at 144 MiB with the last 56 MiB. The parts must go in order,
    // since the cursor's offset has to equal the number of bytes the session already holds.
    for (const range of byteRangesOf(size, PIECE_SIZE).slice(1)) {
      const cursor = { session_id, offset: range.offset };
      const isLast = range.offset + range.length === size;
      // The finishing request carries both the last bytes and the commit. Until it succeeds, no
      // file appears at the path, so a broken session leaves the old file alone.
      if (isLast) await this.send(from, "upload_session/finish", { cursor, commit }, range);
      else await this.send(from, "upload_session/append_v2", { cursor }, range);
    }
  }

  async downloadFile(remotePath: string, target: DownloadTarget): Promise<void> {
    const headers = this.headersWith({ path: absolutePath(remotePath) });
    await this.http.download({ url: `${CONTENT}/download`, headers }, target);
  }

  async deleteFile(remotePath: string): Promise<void> {
    await this.api.send(`${API}/delete_v2`, { json: { path: absolutePath(remotePath) } });
  }

  getAuthUrl(redirectUri: string): string {
    return authUrlOf("dropbox", redirectUri);
  }

  /**
   * Without a range the whole file is the body, as the "upload" action needs. With one, only that
   * part is sent.
   */
  private send(from: string, action: string, argument: object, range?: ByteRange): Promise<DriveReply> {
    const headers = { ...this.headersWith(argument), "Content-Type": "application/octet-stream" };
    return this.api.upload(from, { url: `${CONTENT}/${action}`, method: "POST", headers, range });
  }

  /** Headers may hold ASCII only. */
  private headersWith(argument: object): Record<string, string> {
    const escaped = (unit: string) => `\\u${unit.charCodeAt(0).toString(16).padStart(4, "0")}`;
    return { ...this.api.headers, "Dropbox-API-Arg": JSON.stringify(argument).replace(/[^ -~]/g, escaped) };
  }
}
