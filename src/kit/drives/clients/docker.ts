// The file server that users run themselves in a container: four requests, with a user name and a password.

import { Base64 } from "../../util/base64";
import { dig, textAt } from "../../util/dig";
import { canonicalQuery } from "../../util/signing";
import {
  type DownloadTarget,
  type DriveClient,
  DriveError,
  type DriveFileInfo,
  type DriveSetup,
  fieldOf,
} from "../driveClient";
import type { DriveHttp } from "../driveHttp";

const ANSWER_TIME = 5_000;

export class DockerUtil implements DriveClient {
  private readonly http: DriveHttp;
  private readonly url: string;
  private readonly headers: Record<string, string>;

  constructor({ record, http }: DriveSetup) {
    this.http = http;
    this.url = fieldOf(record, "url").trim().replace(/\/+$/, "");
    const login = Base64.encode(`${fieldOf(record, "username")}:${fieldOf(record, "password")}`);
    this.headers = { Authorization: `Basic ${login}` };
  }

  async listFileInfos(dir: string): Promise<DriveFileInfo[]> {
    const reply = await this.http.send({ ...this.request("list", { dir }), accept: [404] });
    if (reply.status === 404) return [];
    const entries = dig(reply.json(), "files");
    if (!Array.isArray(entries)) throw new DriveError("other", "The reply is no listing");
    return entries.map((entry) => ({
      name: textAt(entry, "name"),
      size: Number(textAt(entry, "size")) || 0,
      type: textAt(entry, "type") === "file" ? "file" : "folder",
      modified: textAt(entry, "modifiedTime"),
    }));
  }

  async uploadFile(from: string, remotePath: string): Promise<void> {
    const { dir, filename } = split(remotePath);
    // Uploads have a long timeout, so find out first whether the server answers at all.
    await this.http.send({ ...this.request("list", { dir: "" }), timeout: ANSWER_TIME }).catch((error) => {
      if (dig(error, "code") === "timeout") throw new DriveError("unreachable", "Docker connection timeout");
    });
    const form = { field: "file", filename, fields: { filename } };
    await this.http.upload(from, { ...this.request("upload", { dir }), method: "POST", form });
  }

  async downloadFile(remotePath: string, target: DownloadTarget): Promise<void> {
    await this.http.download(this.request("download", split(remotePath)), target);
  }

  async deleteFile(remotePath: string): Promise<void> {
    const reply = await this.http.send({ ...this.request("delete", split(remotePath)), method: "DELETE" });
    if (!dig(reply.json(), "success")) throw new DriveError("other", "The server did not delete the file");
  }

  private request(name: string, query: Record<string, string>) {
    return { url: `${this.url}/${name}?${canonicalQuery(query)}`, headers: this.headers };
  }
}

function split(path: string) {
  const at = path.lastIndexOf("/");
  return { dir: path.slice(0, Math.max(at, 0)), filename: path.slice(at + 1) };
}
