// Yandex Disk addresses files by path, and issues a URL for each transfer.

import { dig, listAt, textAt } from "../../util/dig";
import {
  baseFolderOf,
  type DownloadTarget,
  type DriveClient,
  type DriveFileInfo,
  type DriveSetup,
  fieldOf,
} from "../driveClient";
import { type DriveHttp, statusError } from "../driveHttp";
import { FolderIds } from "../services/folderIds";
import {
  absolutePath,
  authUrlOf,
  type Fields,
  needed,
  placeOf,
  ServiceApi,
  unlessMissing,
  withQuery,
} from "../services/serviceApi";

const RESOURCES = "https://cloud-api.yandex.net/v1/disk/resources";
/**
 * Gives `_embedded.items.name,_embedded.items.size` and so on, which keeps the replies small. A
 * property that `listFileInfos` is to read has to be named here too, or it does not arrive.
 */
const fields = ["items.name", "items.size", "items.type", "items.modified", "total"]
  .map((field) => `_embedded.${field}`)
  .join();

export class YandexDiskUtil implements DriveClient {
  private readonly http: DriveHttp;
  private readonly api: ServiceApi;
  private readonly baseFolder: string;
  /** A folder's id is its path. */
  private readonly folders = new FolderIds(
    "/",
    (parent, name) => this.ensureDirectoryExists(parent, name),
    true,
  );

  constructor({ record, http }: DriveSetup) {
    this.http = http;
    this.api = new ServiceApi(http, { Authorization: `OAuth ${fieldOf(record, "access_token")}` });
    this.baseFolder = baseFolderOf(record);
  }

  async listFileInfos(folder: string): Promise<DriveFileInfo[]> {
    const path = absolutePath(this.baseFolder, folder);
    const entries: unknown[] = [];
    // The number of entries read so far is the next offset: with a total of 2,500 the requests
    // start at 0, 1,000 and 2,000.
    for (let isWhole = false; !isWhole; ) {
      const asked = this.api.json(RESOURCES, {
        query: { path, limit: 1_000, offset: entries.length, fields },
      });
      // Only the first request may find the folder missing, which gives an empty list. On a later
      // page that is an error, as the entries read until then would pass for the whole folder.
      const page = dig(await (entries.length === 0 ? unlessMissing(asked) : asked), "_embedded");
      const more = listAt(page, "items");
      entries.push(...more);
      // An empty page ends the loop whatever the total says. Otherwise the same offset would be
      // asked for without end.
      isWhole = more.length === 0 || entries.length >= Number(textAt(page, "total"));
    }
    return entries.map((entry) => ({
      name: textAt(entry, "name"),
      size: Number(textAt(entry, "size")),
      type: dig(entry, "type") === "file" ? "file" : "folder",
      modified: textAt(entry, "modified"),
    }));
  }

  uploadFile(from: string, remotePath: string): Promise<void> {
    // The upload address is requested inside the callback, when the folder has been seen to, and
    // each run of the callback gets a new one.
    return this.folders.within(placeOf(this.baseFolder, remotePath).folder, async () => {
      await this.api.upload(from, { url: await this.addressFor("upload", remotePath, { overwrite: true }) });
    });
  }

  async downloadFile(remotePath: string, target: DownloadTarget): Promise<void> {
    await this.http.download({ url: await this.addressFor("download", remotePath) }, target);
  }

  async deleteFile(remotePath: string): Promise<void> {
    const query = { path: absolutePath(this.baseFolder, remotePath), permanently: false };
    const { status } = await this.api.send(RESOURCES, { method: "DELETE", query });
    // 204 means deleted, and 202 that the service has accepted the request and is still working on
    // it. Any other status is a failure.
    if (status !== 202 && status !== 204) throw statusError(status);
  }

  getAuthUrl(redirectUri: string): string {
    return authUrlOf("yandex", redirectUri);
  }

  /**
   * `transfer` is the last part of the request's path, `upload` or `download`, and also names the
   * address in the error if the reply has none.
   */
  private async addressFor(transfer: string, remotePath: string, more: Fields = {}): Promise<string> {
    const query = { path: absolutePath(this.baseFolder, remotePath), ...more };
    return needed(
      textAt(await this.api.json(`${RESOURCES}/${transfer}`, { query }), "href"),
      `${transfer} address`,
    );
  }

  /**
   * The parent comes first, as a folder can only be made in an existing one. The id returned is
   * the path itself, whether the folder was found or made.
   */
  private async ensureDirectoryExists(parent: string[], name: string): Promise<string> {
    await this.folders.idOf(parent);
    const path = absolutePath(...parent, name);
    const url = withQuery(RESOURCES, { path });
    if (await unlessMissing(this.api.send(url))) return path;
    // Another device may have created it meanwhile.
    await this.http.send({ url, method: "PUT", headers: this.api.headers, accept: [409] });
    return path;
  }
}
