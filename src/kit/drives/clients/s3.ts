// One bucket of an S3-compatible service. Folders are prefixes of its keys.

import type { Element } from "@xmldom/xmldom";
import { files } from "@/device/storage/files";
import { parseHttpTime } from "../../util/httpTime";
import { getMimeType } from "../../util/mimeTypes";
import { elementsIn, parseXml, textIn } from "../../util/xml";
import {
  baseFolderOf,
  type DownloadTarget,
  type DriveClient,
  DriveError,
  type DriveFileInfo,
  type DriveSetup,
  segmentsOf,
} from "../driveClient";
import { type DriveHttp, type DriveReply, type DriveRequest, statusError } from "../driveHttp";
import { S3Bucket } from "./s3Bucket";

const LINK_SECONDS = 3_600;
const RANGE_SIZE = 10 * 1024 * 1024;
const TOO_MANY = /<Code>(SlowDown|TooManyRequests|RequestLimitExceeded)</;
/** "No space left" can arrive with status 400 or 403. */
const FULL = /<Code>\w*(QuotaExceeded|StorageFull)|cap exceeded/i;
const WRONG_TIME = /<Code>(RequestTimeTooSkewed|RequestExpired)</;

export class S3CompatibleUtil implements DriveClient {
  private readonly http: DriveHttp;
  private readonly bucket: S3Bucket;
  private readonly dir: string;

  constructor({ record, http }: DriveSetup) {
    this.http = http;
    this.bucket = new S3Bucket(record);
    this.dir = baseFolderOf(record);
  }

  async listFileInfos(folder: string): Promise<DriveFileInfo[]> {
    const prefix = this.keyOf(folder).replace(/.$/s, "$&/");
    const objects: DriveFileInfo[] = [];
    const folders: DriveFileInfo[] = [];
    let token = "";
    do {
      const query = {
        "list-type": "2",
        prefix,
        delimiter: "/",
        ...(token && { "continuation-token": token }),
      };
      const page = await listingOf((await this.send("GET", "", { query })).text());
      for (const object of elementsIn(page, "Contents")) {
        const name = textIn(object, "Key").slice(prefix.length);
        const modified = new Date(textIn(object, "LastModified")).toJSON() ?? "";
        objects.push({ name, size: Number(textIn(object, "Size")) || 0, type: "file", modified });
      }
      for (const common of elementsIn(page, "CommonPrefixes")) {
        const name = textIn(common, "Prefix").slice(prefix.length).replace(/\/$/, "");
        folders.push({ name, size: 0, type: "folder", modified: "" });
      }
      token = textIn(page, "NextContinuationToken");
      if (!token && textIn(page, "IsTruncated") === "true")
        throw new DriveError("other", "The listing breaks off");
    } while (token);
    return [...objects, ...folders].filter(({ name }) => name && !name.includes("/"));
  }

  async uploadFile(from: string, remotePath: string): Promise<void> {
    const type = getMimeType(remotePath.slice(remotePath.lastIndexOf(".") + 1));
    const headers = { "content-type": type || "application/octet-stream" };
    const reply = await this.signed(
      () => this.bucket.request("PUT", this.keyOf(remotePath), { headers }),
      (request) => this.http.upload(from, request),
    );
    if (reply.status !== 200) throw refusal(reply);
  }

  async downloadFile(remotePath: string, target: DownloadTarget): Promise<void> {
    const key = this.keyOf(remotePath);
    try {
      await this.http.download({ url: this.bucket.presign(key, LINK_SECONDS) }, target);
    } catch (error) {
      console.error("Error occurred during file download:", error);
      await this.downloadInRanges(key, target);
    }
  }

  async deleteFile(remotePath: string): Promise<void> {
    await this.send("DELETE", this.keyOf(remotePath));
  }

  /** For services that accept no presigned URL, and for connections that do not last for a whole book. */
  private async downloadInRanges(key: string, { path, onProgress }: DownloadTarget): Promise<void> {
    const head = (await this.send("HEAD", key)).headers;
    const length = Number(head["content-length"]);
    if (!length) throw new DriveError("other", "File size is 0 or unknown");
    await files.write(path, "");
    for (let start = 0; start < length; start += RANGE_SIZE) {
      const end = Math.min(start + RANGE_SIZE, length);
      const range = { range: `bytes=${start}-${end - 1}` };
      const { bytes, headers } = await this.send("GET", key, { headers: range });
      if (bytes.length === 0) throw new DriveError("other", "No response body");
      if (headers.etag !== head.etag) throw new DriveError("other", "The file was replaced meanwhile");
      if (bytes.length !== end - start) {
        throw new DriveError("other", "Downloaded file size does not match expected size.");
      }
      await files.append(path, new Uint8Array(bytes));
      onProgress(start);
    }
  }

  private async send(...wanted: Parameters<S3Bucket["request"]>): Promise<DriveReply> {
    const reply = await this.signed(
      () => this.bucket.request(...wanted),
      (request) => this.http.send(request),
    );
    if (reply.status > 299) throw refusal(reply);
    return reply;
  }

  /** Signatures are valid for some minutes. If this device's clock is wrong, the server's time is used. */
  private async signed(
    sign: () => ReturnType<S3Bucket["request"]>,
    send: (request: DriveRequest) => Promise<DriveReply>,
  ): Promise<DriveReply> {
    const attempt = () => send({ ...sign(), accept: "any", busyWords: TOO_MANY });
    const reply = await attempt();
    const isRefused = reply.status === 400 || reply.status === 403;
    return isRefused && this.bucket.setClock(parseHttpTime(reply.headers.date ?? "")) ? attempt() : reply;
  }

  private keyOf(path: string): string {
    return segmentsOf(this.dir, path).join("/");
  }
}

/** Only the error code: the rest of the reply repeats the access key's id and the signed text. */
function refusal({ status, text }: DriveReply): DriveError {
  const error = statusError(status, /<Code>(\w+)</.exec(text())?.[1]);
  if (WRONG_TIME.test(text())) return new DriveError("other", error.message);
  return FULL.test(text()) ? new DriveError("full", error.message) : error;
}

/** Throws unless the reply is a complete listing. */
async function listingOf(xml: string): Promise<Element> {
  const root = (await parseXml(xml)).documentElement;
  if (root?.localName !== "ListBucketResult") throw new DriveError("other", "The reply is no S3 listing");
  return root;
}
