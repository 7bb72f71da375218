// A WebDAV server, with a user name and a password.

import { Base64 } from "../../util/base64";
import { elementsIn, parseXml, textIn } from "../../util/xml";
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
import type { DriveHttp, DriveReply, DriveRequest } from "../driveHttp";

/** The time limit for checking a single address. Listing a large folder may take longer. */
const ANSWER_TIME = 5_000;
const WANTED =
  '<?xml version="1.0" encoding="utf-8"?><d:propfind xmlns:d="DAV:"><d:prop>' +
  "<d:resourcetype/><d:getcontentlength/><d:getlastmodified/></d:prop></d:propfind>";

export class WebdavUtil implements DriveClient {
  private readonly http: DriveHttp;
  private readonly url: string;
  private readonly dir: string;
  private readonly headers: Record<string, string>;
  private root: Promise<string> | null = null;
  /** Folders that exist or are being created, so that a thousand covers check only once. */
  private readonly folders = new Map<string, Promise<void>>();

  constructor({ record, http }: DriveSetup) {
    this.http = http;
    this.url = fieldOf(record, "url");
    this.dir = baseFolderOf(record);
    const login = Base64.encode(`${fieldOf(record, "username")}:${fieldOf(record, "password")}`);
    this.headers = { Authorization: `Basic ${login}` };
  }

  async listFileInfos(folder: string): Promise<DriveFileInfo[]> {
    const names = segmentsOf(this.dir, folder);
    const url = await this.folderAddress(names);
    const reply = await this.find(url, 1);
    if (reply.status !== 404) return this.readPages(url, reply);
    this.folders.clear();
    await this.send({ method: "MKCOL", url }).catch(() => {});
    return [];
  }

  /** Some servers split the listing of a large folder into pages, and give the next page's address in a header. */
  private async readPages(url: string, first: DriveReply): Promise<DriveFileInfo[]> {
    const found = new Map<string, Listed>();
    let address = url;
    let last: string | undefined;
    for (let page = first; ; ) {
      const listed = await listedIn(page.text());
      const { size } = found;
      for (const entry of listed) found.set(entry.href, entry);
      const hrefs = listed.map(({ href }) => href).join("\n");
      // The same page again from another address: the others cannot be had.
      if (hrefs === last) throw brokenOff();
      const next = nextPage(page, url);
      // If the pages start over, all were read. Even an empty page lists the folder itself.
      const isRound = next === address || (found.size === size && listed.length > 1);
      if (!next || isRound) return entriesOf([...found.values()], url);
      address = next;
      last = hrefs;
      page = await this.find(next, 1);
      if (page.status === 404) throw brokenOff();
    }
  }

  async uploadFile(from: string, remotePath: string): Promise<void> {
    const names = segmentsOf(this.dir, remotePath);
    try {
      await this.ensureDirectoryExists(names.slice(0, -1));
      const url = await this.address(names);
      await this.http.upload(from, { url, headers: this.headers });
    } catch (error) {
      // The folder may have been deleted meanwhile.
      this.folders.clear();
      throw error;
    }
  }

  async downloadFile(remotePath: string, target: DownloadTarget): Promise<void> {
    const url = await this.address(segmentsOf(this.dir, remotePath));
    await this.http.download({ url, headers: this.headers }, target);
  }

  async deleteFile(remotePath: string): Promise<void> {
    await this.send({ method: "DELETE", url: await this.address(segmentsOf(this.dir, remotePath)) });
  }

  private ensureDirectoryExists(names: string[]): Promise<void> {
    const make = async () => {
      const url = await this.folderAddress(names);
      if (names.length === 0 || (await this.find(url, 0)).status !== 404) return;
      await this.ensureDirectoryExists(names.slice(0, -1));
      // 405: another device has just created it. If anything else is wrong, the upload fails too.
      await this.send({ method: "MKCOL", url, accept: "any" });
    };
    const made = this.folders.get(names.join("/")) ?? make();
    this.folders.set(names.join("/"), made);
    return made;
  }

  private find(url: string, depth: 0 | 1): Promise<DriveReply> {
    const headers = { Depth: String(depth), "Content-Type": "application/xml; charset=utf-8" };
    const timeout = depth === 0 ? ANSWER_TIME : 0;
    return this.send({ method: "PROPFIND", url, headers, body: WANTED, timeout, accept: [404] });
  }

  private send(request: DriveRequest): Promise<DriveReply> {
    return this.http.send({
      ...request,
      headers: { ...this.headers, ...request.headers },
      followRedirects: false,
    });
  }

  private async folderAddress(names: string[]): Promise<string> {
    return `${await this.address(names)}/`;
  }

  private async address(names: string[]): Promise<string> {
    this.root ??= this.handleUrlRedirection();
    const { origin, pathname } = new URL(await this.root);
    return [origin, ...segmentsOf(pathname), ...names.map(encodeURIComponent)].join("/");
  }

  /** The password follows a redirect only on the same host, and never from https to http. */
  private async handleUrlRedirection(): Promise<string> {
    const { url } = this;
    try {
      const probe = { method: "HEAD", url, followRedirects: false, timeout: ANSWER_TIME };
      const { status, headers } = await this.http.send({ ...probe, accept: "any" });
      if (status < 300 || status > 399 || !headers.location) return url;
      const [from, to] = [new URL(url), new URL(headers.location, url)];
      const isSafe = to.hostname === from.hostname && [from.protocol, "https:"].includes(to.protocol);
      return isSafe ? to.href : url;
    } catch {
      // Without a network this tells nothing: the next operation tries again.
      this.root = null;
      return url;
    }
  }
}

const brokenOff = () => new DriveError("other", "The listing breaks off");

/** The address in `Link: <…>; rel="next"`. The password goes to no other server. */
function nextPage({ headers }: DriveReply, url: string): string | undefined {
  const links = (headers.link ?? "").matchAll(
    /<([^>]*)>((?:\s*;\s*[^\s=;,]+(?:\s*=\s*(?:"[^"]*"|[^\s;,]+))?)*)/g,
  );
  for (const [, target = "", parameters = ""] of links) {
    if (!/;\s*rel\s*=\s*(next\b|"([^"]*\s)?next[\s"])/i.test(parameters)) continue;
    const [from, to] = [new URL(url), new URL(target, url)];
    if (to.hostname !== from.hostname) throw brokenOff();
    // Behind a proxy the server may not know its own protocol and port.
    return from.origin + to.pathname + to.search;
  }
  return undefined;
}

interface Listed {
  href: string;
  info: DriveFileInfo;
  depth: number;
}

/** Throws unless the reply is a complete listing: a hotel's sign-in page is no empty folder. */
async function listedIn(xml: string): Promise<Listed[]> {
  const root = (await parseXml(xml)).documentElement;
  if (root?.localName !== "multistatus") throw new DriveError("other", "The reply is no WebDAV listing");
  return elementsIn(root, "response").map((response) => {
    const text = (name: string) => textIn(response, name).trim();
    const href = text("href");
    // The server has cut the listing short.
    if (/ 507\b/.test(text("status"))) throw brokenOff();
    const path = segmentsOf(href.replace(/^https?:\/\/[^/]*/, "")).map(decoded);
    const info: DriveFileInfo = {
      name: path.at(-1) ?? "",
      size: Number(text("getcontentlength")) || 0,
      type: elementsIn(response, "collection").length > 0 ? "folder" : "file",
      modified: text("getlastmodified"),
    };
    return { href, info, depth: path.length };
  });
}

function entriesOf(found: Listed[], folderUrl: string): DriveFileInfo[] {
  // The listing contains the folder itself, behind a proxy sometimes under another path than the requested one.
  const ownName = decoded(segmentsOf(new URL(folderUrl).pathname).at(-1) ?? "");
  const top = found.reduce((least, { depth }) => Math.min(least, depth), Number.POSITIVE_INFINITY);
  const hasLevels = found.some(({ depth }) => depth > top);
  return found
    .filter(
      ({ info, depth }) => depth > top || !(hasLevels || (info.type === "folder" && info.name === ownName)),
    )
    .map(({ info }) => info);
}

/** Some servers do not escape percent signs. */
function decoded(name: string): string {
  try {
    return decodeURIComponent(name);
  } catch {
    return name;
  }
}
