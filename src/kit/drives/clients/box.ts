// Box addresses files by id and refuses a name that the folder already has. So a replacement is uploaded under a
// temporary name, the old file is deleted, and the new one is renamed. If that was interrupted before the last step,
// the file under the temporary name counts as the missing one.

import { dig, listAt, textAt } from "../../util/dig";
import {
  baseFolderOf,
  type DownloadTarget,
  type DriveClient,
  type DriveFileInfo,
  type DriveSetup,
  fieldOf,
  segmentsOf,
} from "../driveClient";
import type { DriveHttp } from "../driveHttp";
import { FolderIds } from "../services/folderIds";
import {
  authUrlOf,
  bearer,
  mimeTypeOf,
  needed,
  notFound,
  placeOf,
  ServiceApi,
  unlessMissing,
} from "../services/serviceApi";

const API = "https://api.box.com/2.0";
const UPLOAD = "https://upload.box.com/api/2.0/files/content";
const PAGE_SIZE = 1_000;
const SECOND = ".veldo-new";

type Item = DriveFileInfo & { id: string };

export class BoxUtil implements DriveClient {
  private readonly http: DriveHttp;
  private readonly api: ServiceApi;
  private readonly baseFolder: string;
  private readonly folders = new FolderIds("0", (parent, name) => this.findOrMakeFolder(parent, name));

  constructor({ record, http }: DriveSetup) {
    this.http = http;
    this.api = new ServiceApi(http, bearer(fieldOf(record, "access_token")), [
      [/storage_limit_exceeded/, "full"],
    ]);
    this.baseFolder = baseFolderOf(record);
  }

  async listFileInfos(folder: string): Promise<DriveFileInfo[]> {
    const items = await this.itemsOf(await this.folders.idOf(segmentsOf(this.baseFolder, folder)));
    const names = new Set(items.map(({ name }) => name));
    return items.flatMap(({ id: _id, ...item }) => {
      if (!item.name.endsWith(SECOND)) return [item];
      const name = item.name.slice(0, -SECOND.length);
      return names.has(name) ? [] : [{ ...item, name }];
    });
  }

  async uploadFile(from: string, remotePath: string): Promise<void> {
    const { parent, name, first, second } = await this.find(remotePath);
    if (second) await (first ? this.remove(second) : this.rename(second, name));
    const old = first ?? second;
    const filename = old ? name + SECOND : name;
    const attributes = JSON.stringify({ name: filename, parent: { id: parent } });
    const form = { field: "file", filename, type: mimeTypeOf(name), fields: { attributes } };
    const reply = await this.api.upload(from, {
      url: UPLOAD,
      method: "POST",
      headers: this.api.headers,
      form,
    });
    if (!old) return;
    const id = needed(textAt(reply.json(), "entries", 0, "id"), "file id");
    await this.remove(old);
    await this.rename(id, name);
  }

  async downloadFile(remotePath: string, target: DownloadTarget): Promise<void> {
    const { first, second } = await this.find(remotePath);
    const id = first ?? second;
    if (!id) throw notFound(remotePath);
    await this.http.download({ url: `${API}/files/${id}/content`, headers: this.api.headers }, target);
  }

  async deleteFile(remotePath: string): Promise<void> {
    const { first, second } = await this.find(remotePath);
    for (const id of [second, first]) if (id) await this.remove(id);
  }

  getAuthUrl(redirectUri: string): string {
    return authUrlOf("boxnet", redirectUri);
  }

  private async remove(id: string): Promise<void> {
    await unlessMissing(this.api.send(`${API}/files/${id}`, { method: "DELETE" }));
  }

  private async rename(id: string, name: string): Promise<void> {
    await this.api.send(`${API}/files/${id}`, { method: "PUT", json: { name } });
  }

  /** The ids of a file's folder, and of the files under its own and its temporary name. */
  private async find(remotePath: string) {
    const { folder, name } = placeOf(this.baseFolder, remotePath);
    const parent = await this.folders.idOf(folder);
    const items = await this.itemsOf(parent);
    const idOf = (wanted: string) => items.find((item) => item.type === "file" && item.name === wanted)?.id;
    return { parent, name, first: idOf(name), second: idOf(name + SECOND) };
  }

  private async findOrMakeFolder(above: string[], name: string): Promise<string> {
    const id = await this.folders.idOf(above);
    const found = (await this.itemsOf(id)).find((item) => item.type === "folder" && item.name === name);
    if (found) return found.id;
    const made = await this.api.json(`${API}/folders`, { json: { name, parent: { id }, type: "folder" } });
    return needed(textAt(made, "id"), "folder id");
  }

  private async itemsOf(folderId: string): Promise<Item[]> {
    const entries: unknown[] = [];
    for (let isWhole = false; !isWhole; ) {
      const query = { fields: "id,name,size,content_modified_at", limit: PAGE_SIZE, offset: entries.length };
      const page = await this.api.json(`${API}/folders/${folderId}/items`, { query });
      const more = listAt(page, "entries");
      entries.push(...more);
      isWhole = more.length === 0 || entries.length >= Number(textAt(page, "total_count"));
    }
    return entries.flatMap((entry) => {
      const type = dig(entry, "type");
      // Folders can also hold web links.
      if (type !== "file" && type !== "folder") return [];
      const at = (member: string) => textAt(entry, member);
      return {
        id: at("id"),
        name: at("name"),
        size: Number(at("size")),
        type,
        modified: at("content_modified_at"),
      };
    });
  }
}
