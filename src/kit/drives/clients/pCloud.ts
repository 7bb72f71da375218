// pCloud, which answers status 200 to nearly everything: the reply's `result` tells what happened.

import { dig, listAt, textAt } from "../../util/dig";
import {
  type DownloadTarget,
  type DriveClient,
  DriveError,
  type DriveFileInfo,
  type DriveSetup,
  type DriveTrouble,
  fieldOf,
} from "../driveClient";
import type { DriveHttp } from "../driveHttp";
import { FolderIds } from "../services/folderIds";
import {
  absolutePath,
  authUrlOf,
  type Fields,
  mimeTypeOf,
  needed,
  placeOf,
  unlessMissing,
  withQuery,
} from "../services/serviceApi";

const TOO_MANY = /"result":\s*4000\b/;

const troubles: Record<string, DriveTrouble> = {
  1000: "refused",
  2000: "refused",
  2094: "refused",
  2095: "refused",
  // Not found: a parent folder, the folder, the file.
  2002: "missing",
  2005: "missing",
  2009: "missing",
  2008: "full",
};

export class PCloudUtil implements DriveClient {
  private readonly http: DriveHttp;
  private readonly baseUrl: string;
  private readonly token: string;
  /** A folder's id is its path. */
  private readonly folders = new FolderIds("/", (parent, name) => this.findOrMakeFolder(parent, name));

  constructor({ record, http }: DriveSetup) {
    this.http = http;
    this.baseUrl = fieldOf(record, "region") === "2" ? "https://eapi.pcloud.com" : "https://api.pcloud.com";
    // The service issues a single token that does not expire. It is stored under this name.
    this.token = fieldOf(record, "refresh_token");
  }

  async listFileInfos(folder: string): Promise<DriveFileInfo[]> {
    const reply = await unlessMissing(this.call("listfolder", { path: absolutePath(folder), recursive: 0 }));
    return listAt(reply, "metadata", "contents").map((entry) => ({
      name: textAt(entry, "name"),
      size: Number(textAt(entry, "size")),
      type: dig(entry, "isfolder") ? "folder" : "file",
      modified: textAt(entry, "modified"),
    }));
  }

  async uploadFile(from: string, remotePath: string): Promise<void> {
    const { folder, name } = placeOf(remotePath);
    const path = await this.folders.idOf(folder);
    // Without `nopartial`, an interrupted upload replaces the old file with a part of the new one.
    const url = this.address("uploadfile", { path, renew: 1, filename: name, nopartial: 1 });
    checked((await this.http.upload(from, { url, headers: { "Content-Type": mimeTypeOf(name) } })).json());
  }

  async downloadFile(remotePath: string, target: DownloadTarget): Promise<void> {
    const link = await this.call("getfilelink", { path: absolutePath(remotePath) });
    const url = `https://${needed(textAt(link, "hosts", 0), "host")}${textAt(link, "path")}`;
    await this.http.download({ url }, target);
  }

  async deleteFile(remotePath: string): Promise<void> {
    await unlessMissing(this.call("deletefile", { path: absolutePath(remotePath) }));
  }

  getAuthUrl(redirectUri: string): string {
    return authUrlOf("pcloud", redirectUri);
  }

  private async findOrMakeFolder(parent: string[], name: string): Promise<string> {
    const path = absolutePath(...parent, name);
    if (await unlessMissing(this.call("listfolder", { path }))) return path;
    await this.folders.idOf(parent);
    await this.call("createfolderifnotexists", { path });
    return path;
  }

  private async call(method: string, query: Fields): Promise<unknown> {
    const request = { url: this.address(method, query), busyWords: TOO_MANY };
    return checked((await this.http.send(request)).json());
  }

  private address(method: string, query: Fields): string {
    return withQuery(`${this.baseUrl}/${method}`, { access_token: this.token, ...query });
  }
}

function checked(reply: unknown): unknown {
  const result = textAt(reply, "result");
  if (result === "0") return reply;
  throw new DriveError(troubles[result] ?? "other", `result ${result} ${textAt(reply, "error")}`);
}
