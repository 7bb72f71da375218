// Aliyun Drive. An upload sends the file's hash and a proof that the device holds the file: content that the
// service already has is not transferred.

import { md5 } from "@noble/hashes/legacy.js";
import { bytesToHex, utf8ToBytes } from "@noble/hashes/utils.js";
import { files } from "@/device/storage/files";
import { arrayBufferToBase64 } from "../../util/base64";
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
import { downloadInRanges } from "../services/byteRanges";
import { FolderIds } from "../services/folderIds";
import { replaceNamesakes } from "../services/replaceNamesakes";
import {
  absolutePath,
  authUrlOf,
  bearer,
  needed,
  notFound,
  placeOf,
  ServiceApi,
  unlessMissing,
} from "../services/serviceApi";

const API = "https://openapi.alipan.com/adrive/v1.0";
/** The `punish_flag` of a file that the service does not hand out. */
const BLOCKED = 2;

export class AliyunDriveUtil implements DriveClient {
  private readonly http: DriveHttp;
  private readonly api: ServiceApi;
  private readonly token: string;
  private readonly baseFolder: string;
  private readonly folders = new FolderIds("root", (parent, name) => this.findOrMakeFolder(parent, name));
  private driveId = "";

  constructor({ record, http }: DriveSetup) {
    this.http = http;
    this.token = fieldOf(record, "access_token");
    this.api = new ServiceApi(http, bearer(this.token), [
      [/QuotaExhausted/, "full"],
      [/NotFound\.File/, "missing"],
    ]);
    this.baseFolder = baseFolderOf(record);
  }

  async listFileInfos(folder: string): Promise<DriveFileInfo[]> {
    const items = await this.itemsOf(segmentsOf(this.baseFolder, folder));
    return items
      .filter((item) => dig(item, "punish_flag") !== BLOCKED)
      .map((item) => ({
        name: textAt(item, "name"),
        size: Number(textAt(item, "size")),
        type: dig(item, "type") === "folder" ? "folder" : "file",
        modified: textAt(item, "updated_at"),
      }));
  }

  uploadFile(from: string, remotePath: string): Promise<void> {
    return replaceNamesakes({
      find: () => this.idsAt(remotePath),
      upload: () => this.create(from, remotePath),
      remove: (id) => this.remove(id),
    });
  }

  async downloadFile(remotePath: string, target: DownloadTarget): Promise<void> {
    const file = await this.lookUp(this.baseFolder, remotePath);
    if (!file) throw notFound(remotePath);
    const link = await this.call("getDownloadUrl", { file_id: textAt(file, "file_id") });
    const url = needed(textAt(link, "url"), "download address");
    await downloadInRanges(this.http, { url, size: Number(textAt(file, "size")), workers: 3 }, target);
    if ((await files.digest(target.path, "sha1")) !== textAt(file, "content_hash").toLowerCase()) {
      throw new DriveError("other", "The download has another digest than the drive's file");
    }
  }

  async deleteFile(remotePath: string): Promise<void> {
    for (const id of await this.idsAt(remotePath)) await this.remove(id);
  }

  getAuthUrl(redirectUri: string): string {
    return authUrlOf("adrive", redirectUri);
  }

  private async create(from: string, remotePath: string): Promise<void> {
    const { folder, name } = placeOf(this.baseFolder, remotePath);
    const { size } = await files.info(from);
    const made = await this.call("create", {
      parent_file_id: await this.folders.idOf(folder),
      name,
      type: "file",
      check_name_mode: "ignore",
      size,
      content_hash: await files.digest(from, "sha1"),
      content_hash_name: "sha1",
      proof_code: await this.proofOf(from, size),
      proof_version: "v1",
      part_info_list: [{ part_number: 1 }],
    });
    if (dig(made, "rapid_upload") === true) return console.info("阿里云盘秒传成功");
    const url = needed(textAt(made, "part_info_list", 0, "upload_url"), "upload address");
    // The URL is signed for a request without a Content-Type.
    await this.api.upload(from, { url, headers: { "Content-Type": "" } });
    await this.call("complete", { file_id: textAt(made, "file_id"), upload_id: textAt(made, "upload_id") });
  }

  /** Eight bytes of the file, at an offset that depends on the token. */
  private async proofOf(path: string, size: number): Promise<string> {
    const number = BigInt(`0x${bytesToHex(md5(utf8ToBytes(this.token))).slice(0, 16)}`);
    const offset = Number(number % BigInt(size || 1));
    return arrayBufferToBase64(await files.readBytes(path, offset, Math.min(8, size - offset)));
  }

  private remove(id: string): Promise<unknown> {
    return unlessMissing(this.call("delete", { file_id: id }));
  }

  /** An interrupted replacement leaves two files of one name, and only a listing shows both. */
  private async idsAt(remotePath: string): Promise<string[]> {
    if (!(await this.lookUp(this.baseFolder, remotePath))) return [];
    const { folder, name } = placeOf(this.baseFolder, remotePath);
    return (await this.itemsOf(folder))
      .filter((item) => dig(item, "name") === name && dig(item, "type") === "file")
      .map((item) => textAt(item, "file_id"));
  }

  private async itemsOf(folder: string[]): Promise<unknown[]> {
    const id = await this.folders.idOf(folder);
    const items: unknown[] = [];
    let marker = "";
    do {
      const page = await this.call("list", { parent_file_id: id, ...(marker && { marker }) });
      items.push(...listAt(page, "items"));
      marker = textAt(page, "next_marker");
    } while (marker);
    return items;
  }

  private async findOrMakeFolder(parent: string[], name: string): Promise<string> {
    const folder =
      (await this.lookUp(...parent, name)) ??
      (await this.call("create", {
        parent_file_id: await this.folders.idOf(parent),
        name,
        type: "folder",
        check_name_mode: "refuse",
      }));
    return needed(textAt(folder, "file_id"), "folder id");
  }

  private async lookUp(...paths: string[]): Promise<unknown> {
    await this.getDriveId();
    const item = await unlessMissing(this.call("get_by_path", { file_path: absolutePath(...paths) }));
    return dig(item, "trashed") === true ? undefined : item;
  }

  private async call(action: string, fields: object): Promise<unknown> {
    return this.api.json(`${API}/openFile/${action}`, {
      json: { drive_id: await this.getDriveId(), ...fields },
    });
  }

  private async getDriveId(): Promise<string> {
    this.driveId ||= textAt(
      await this.api.json(`${API}/user/getDriveInfo`, { json: {} }),
      "default_drive_id",
    );
    return needed(this.driveId, "drive id");
  }
}
