// Google Drive, which knows files by ids and lets a folder hold one name twice: the first that it names counts.

import { files } from "@/device/storage/files";
import { dig, listAt, textAt } from "../../util/dig";
import {
  DEFAULT_BASE_FOLDER,
  type DownloadTarget,
  type DriveClient,
  type DriveFileInfo,
  type DriveSetup,
  fieldOf,
  segmentsOf,
} from "../driveClient";
import type { DriveHttp } from "../driveHttp";
import { FolderIds } from "../services/folderIds";
import { authUrlOf, bearer, mimeTypeOf, needed, notFound, placeOf, ServiceApi } from "../services/serviceApi";

const FILES = "https://www.googleapis.com/drive/v3/files";
const UPLOAD = "https://www.googleapis.com/upload/drive/v3/files";
const FOLDER = "application/vnd.google-apps.folder";

const quoted = (text: string) => `'${text.replace(/['\\]/g, "\\$&")}'`;

export class GoogleDriveUtil implements DriveClient {
  private readonly http: DriveHttp;
  private readonly api: ServiceApi;
  private readonly isExp: boolean;
  private readonly folders = new FolderIds("root", (parent, name) => this.checkFolder(parent, name), true);

  constructor({ record, http }: DriveSetup) {
    this.http = http;
    // Both come with the status of a refused login.
    this.api = new ServiceApi(http, bearer(fieldOf(record, "access_token")), [
      [/storageQuotaExceeded/, "full"],
      [/rateLimitExceeded/i, "busy"],
    ]);
    this.isExp = record.isExp === true;
  }

  async listFileInfos(folder: string): Promise<DriveFileInfo[]> {
    const entries = await this.folders.within(segmentsOf(DEFAULT_BASE_FOLDER, folder), (id) =>
      this.search(id),
    );
    return entries.map((entry) => ({
      name: textAt(entry, "name"),
      size: Number(textAt(entry, "size")),
      type: dig(entry, "mimeType") === FOLDER ? "folder" : "file",
      modified: textAt(entry, "modifiedTime"),
    }));
  }

  uploadFile(from: string, remotePath: string): Promise<void> {
    const { folder, name } = placeOf(DEFAULT_BASE_FOLDER, remotePath);
    return this.folders.within(folder, async (parent) => {
      const id = await this.getFileId(name, parent);
      const start = {
        query: { uploadType: "resumable" },
        headers: { "Content-Type": "application/json; charset=UTF-8" },
      };
      const session = await (id
        ? this.api.send(`${UPLOAD}/${id}`, { ...start, method: "PATCH" })
        : this.api.send(UPLOAD, { ...start, json: { mimeType: mimeTypeOf(name), name, parents: [parent] } }));
      const { size } = await files.info(from);
      await this.api.upload(from, {
        url: needed(session.headers.location ?? "", "upload address"),
        headers: {
          ...this.api.headers,
          "Content-Type": "application/zip",
          "Content-Range": `bytes 0-${size - 1}/${size}`,
        },
      });
    });
  }

  async downloadFile(remotePath: string, target: DownloadTarget): Promise<void> {
    const id = await this.idAt(remotePath);
    if (!id) throw notFound(remotePath);
    await this.http.download({ url: `${FILES}/${id}?alt=media`, headers: this.api.headers }, target);
  }

  async deleteFile(remotePath: string): Promise<void> {
    const id = await this.idAt(remotePath);
    if (id) await this.api.send(`${FILES}/${id}`, { method: "DELETE" });
  }

  /** A folder that was moved to the trash would still take files. */
  startRun(): void {
    this.folders.forget();
  }

  getAuthUrl(redirectUri: string): string {
    return authUrlOf(this.isExp ? "google_exp" : "google", redirectUri);
  }

  private idAt(remotePath: string): Promise<string> {
    const { folder, name } = placeOf(DEFAULT_BASE_FOLDER, remotePath);
    return this.folders.within(folder, (parent) => this.getFileId(name, parent));
  }

  /** Empty when there is none. */
  private async getFileId(name: string, parent: string, ...terms: string[]): Promise<string> {
    return textAt(await this.search(parent, `name=${quoted(name)}`, ...terms), 0, "id");
  }

  private async checkFolder(above: string[], name: string): Promise<string> {
    const parent = await this.folders.idOf(above);
    const found = await this.getFileId(name, parent, `mimeType='${FOLDER}'`);
    if (found) return found;
    const made = await this.api.json(FILES, { json: { name, mimeType: FOLDER, parents: [parent] } });
    return needed(textAt(made, "id"), "folder id");
  }

  private async search(parent: string, ...terms: string[]): Promise<unknown[]> {
    const q = [...terms, `${quoted(parent)} in parents`, "trashed=false"].join(" and ");
    const query = { q, fields: "nextPageToken,files(id,name,size,mimeType,modifiedTime)", pageSize: 1_000 };
    const found: unknown[] = [];
    let pageToken = "";
    do {
      const page = await this.api.json(FILES, { query: pageToken ? { ...query, pageToken } : query });
      found.push(...listAt(page, "files"));
      pageToken = textAt(page, "nextPageToken");
    } while (pageToken);
    return found;
  }
}
