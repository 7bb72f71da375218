// OneDrive, through Microsoft Graph: the app's own folder, or with `isExp` a folder of the whole drive.

import { files } from "@/device/storage/files";
import { dig, listAt, textAt } from "../../util/dig";
import {
  baseFolderOf,
  type DownloadTarget,
  type DriveClient,
  DriveError,
  type DriveFileInfo,
  type DriveSetup,
  fieldOf,
  segmentsOf,
} from "../driveClient";
import type { DriveHttp } from "../driveHttp";
import { byteRangesOf, downloadInRanges, rangeTextOf } from "../services/byteRanges";
import { authUrlOf, bearer, mimeTypeOf, needed, ServiceApi, unlessMissing } from "../services/serviceApi";

const DRIVE = "https://graph.microsoft.com/v1.0/me/drive";
/** Files from this size on go up in parts. */
const REQUEST_LIMIT = 60 * 2 ** 20;
/** The size of a part, which must be a multiple of 320 KiB. */
const FRAGMENT_SIZE = 32 * 320 * 2 ** 10;

export class OneDriveUtil implements DriveClient {
  private readonly http: DriveHttp;
  private readonly api: ServiceApi;
  private readonly isExp: boolean;
  private readonly baseUrl: string;
  private readonly baseFolder: string;

  constructor({ record, http }: DriveSetup) {
    this.http = http;
    this.api = new ServiceApi(http, bearer(fieldOf(record, "access_token")));
    this.isExp = record.isExp === true;
    this.baseUrl = `${DRIVE}/${this.isExp ? "root" : "special/approot"}`;
    this.baseFolder = this.isExp ? baseFolderOf(record) : fieldOf(record, "baseFolder");
  }

  async listFileInfos(folder: string): Promise<DriveFileInfo[]> {
    const path = encodeURIComponent(segmentsOf(this.baseFolder, folder).join("/"));
    let page = await unlessMissing(this.api.json(`${this.baseUrl}${path && `:/${path}:`}/children`));
    const entries = [...listAt(page, "value")];
    while (dig(page, "@odata.nextLink")) {
      page = await this.api.json(textAt(page, "@odata.nextLink"));
      entries.push(...listAt(page, "value"));
    }
    return entries.map((entry) => ({
      name: textAt(entry, "name"),
      size: Number(textAt(entry, "size")),
      type: dig(entry, "folder") ? "folder" : "file",
      modified: textAt(entry, "lastModifiedDateTime"),
    }));
  }

  async uploadFile(from: string, remotePath: string): Promise<void> {
    const session = await this.api.json(`${this.item(remotePath)}:/createUploadSession`, {
      method: "POST",
      headers: { "Content-Type": "application/json" },
    });
    const url = needed(textAt(session, "uploadUrl"), "upload address");
    const { size } = await files.info(from);
    let isAwaitingMore = true;
    for (const range of byteRangesOf(size, size < REQUEST_LIMIT ? size : FRAGMENT_SIZE)) {
      const headers = {
        "Content-Type": mimeTypeOf(remotePath),
        "Content-Range": `bytes ${rangeTextOf(range)}/${size}`,
      };
      isAwaitingMore = (await this.api.upload(from, { url, headers, range })).status === 202;
    }
    if (isAwaitingMore) throw new DriveError("other", "The service lacks a part of the file");
  }

  async downloadFile(remotePath: string, target: DownloadTarget): Promise<void> {
    const item = this.item(remotePath);
    const size = Number(needed(textAt(await this.api.json(item), "size"), "size"));
    await downloadInRanges(this.http, { url: `${item}:/content`, size, headers: this.api.headers }, target);
  }

  async deleteFile(remotePath: string): Promise<void> {
    await this.api.send(this.item(remotePath), { method: "DELETE" });
  }

  getAuthUrl(redirectUri: string): string {
    return authUrlOf(this.isExp ? "microsoft_exp" : "microsoft", redirectUri);
  }

  private item(remotePath: string): string {
    return `${this.baseUrl}:/${segmentsOf(this.baseFolder, remotePath).map(encodeURIComponent).join("/")}`;
  }
}
