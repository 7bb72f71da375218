// The base of the fake cloud drives: a file tree with ids, a token, and one-time URLs for transfers. The host name of
// the original request is the first segment of the path.

import { createHash, randomUUID } from "node:crypto";
import type { CloudToken } from "../../../src/kit/drives/driveClient";
import type { DriveServer } from "../driveServer";
import {
  type FrameOptions,
  formOf,
  type SmallReply,
  type SmallRequest,
  type SmallServer,
  startSmallServer,
} from "../frame";

/** Contains characters that must be percent-encoded in URLs. */
export const TOKEN = "to+ken/=&1";

export interface Item {
  id: string;
  name: string;
  parent?: Item;
  /** Missing for folders. */
  bytes?: Buffer;
  /** A counter that increases with every change of any item. */
  modified: number;
  isTrashed?: boolean;
}

export interface CloudCall extends SmallRequest {
  /** Method, host and path, such as "GET api.example.org/files". */
  route: string;
  query: Record<string, string>;
}

type Answer = (call: CloudCall) => SmallReply | Promise<SmallReply>;

export class Cloud implements DriveServer {
  readonly root: Item;
  readonly items = new Map<string, Item>();
  record: CloudToken = { access_token: TOKEN };
  refusedRecord: CloudToken = { access_token: "wrong", refresh_token: "wrong" };
  /** Rejects all uploads because the storage is full. */
  isFull = false;
  /** Selects calls that the service rejects with an error of its own format, if it has one besides the HTTP status. */
  declines: (call: CloudCall) => boolean = () => false;
  faults!: SmallServer;
  private readonly links = new Map<string, Answer>();
  private lastId = 1_000;
  private changes = 0;

  constructor(
    /** The path in which the sync creates its folders. */
    readonly base: string,
    rootId = "root",
  ) {
    this.root = { id: rootId, name: "", modified: 0 };
    this.items.set(rootId, this.root);
  }

  async start(answer: Answer, options?: FrameOptions): Promise<this> {
    this.faults = await startSmallServer((request) => {
      const at = request.url.pathname.slice(1);
      const call = {
        ...request,
        route: `${request.method} ${at}`,
        query: Object.fromEntries(request.url.searchParams),
      };
      return (this.links.get(at) ?? answer)(call);
    }, options);
    return this;
  }

  stop = () => this.faults.stop();
  reroute = (url: string) => url.replace(/^https:\//, this.faults.url);
  read = async (path: string) => this.find(`${this.base}/${path}`)?.bytes;
  write = async (path: string, bytes: Buffer) => void this.put(`${this.base}/${path}`, bytes);

  children(parent: Item | undefined, withTrashed = false): Item[] {
    return [...this.items.values()].filter(
      (item) => parent && item.parent === parent && (withTrashed || !item.isTrashed),
    );
  }

  child(parent: Item | undefined, name: string): Item | undefined {
    return this.children(parent).find((item) => item.name === name);
  }

  find(path: string): Item | undefined {
    return namesOf(path).reduce<Item | undefined>((at, name) => this.child(at, name), this.root);
  }

  /** Adds an item, even if the folder already has one of the same name. */
  add(parent: Item | undefined, name: string, bytes?: Buffer): Item {
    if (!parent) throw new Error("No such folder");
    const item = { id: String(++this.lastId), name, parent, bytes, modified: ++this.changes };
    this.items.set(item.id, item);
    return item;
  }

  replace(item: Item, bytes?: Buffer): Item {
    return Object.assign(item, { bytes, modified: ++this.changes });
  }

  /** Creates or replaces a file, with missing parent folders. */
  put(path: string, bytes?: Buffer): Item {
    const item = namesOf(path).reduce((at, name) => this.child(at, name) ?? this.add(at, name), this.root);
    return this.replace(item, bytes);
  }

  remove(item: Item | undefined): boolean {
    return this.items.delete(item?.id ?? "");
  }

  /** Returns stored content by its digest (hex in upper or lower case), for uploads without transfer. */
  known(algorithm: string, digest: string): Buffer | undefined {
    return [...this.items.values()].find(
      ({ bytes }) => bytes && digestOf(algorithm, bytes) === digest.toLowerCase(),
    )?.bytes;
  }

  /** Creates a one-time URL for a transfer. */
  link(answer: Answer): string {
    const at = `transfer.example.org/${randomUUID()}`;
    this.links.set(at, answer);
    return `${this.faults.url}/${at}`;
  }

  /** Like `link`, for a host of somebody else, which must not receive the token. */
  signedLink(answer: Answer): string {
    return this.link((call) => (call.headers.authorization ? { status: 400 } : answer(call)));
  }
}

const namesOf = (path: string) => path.split("/").filter(Boolean);

export const parentOf = (path: string) => path.slice(0, path.lastIndexOf("/"));

export const digestOf = (algorithm: string, bytes: Buffer | string) =>
  createHash(algorithm).update(bytes).digest("hex");

export const hasBearer = ({ headers }: CloudCall) => headers.authorization === `Bearer ${TOKEN}`;

export const jsonOf = ({ headers, body }: CloudCall) =>
  headers["content-type"]?.startsWith("application/json") ? JSON.parse(String(body) || "{}") : {};

/** Parses a form's text fields and its file. The file is ignored unless it is the last part, as the services demand. */
export async function partsOf(call: CloudCall): Promise<{ fields: Record<string, string>; file?: Buffer }> {
  const parts = await formOf(call);
  const file = parts.at(-1)?.name === "file" ? parts.pop()?.bytes : undefined;
  return { fields: Object.fromEntries(parts.map(({ name, bytes }) => [name, String(bytes)])), file };
}

/** Returns a whole file, or the range from the request's `Range` header. */
export function served(bytes: Buffer | undefined, { headers }: CloudCall): SmallReply {
  if (!bytes) return { status: 404 };
  const [, first, last] = /^bytes=(\d+)-(\d+)$/.exec(headers.range ?? "") ?? [];
  if (!last) return { body: bytes };
  const body = bytes.subarray(Number(first), Number(last) + 1);
  return { status: 206, body, headers: { "content-range": `bytes ${first}-${last}/${bytes.length}` } };
}

/** Returns a page of items from an offset, and the offset of the next page; "" after the last one. */
export function pageOf(items: Item[], offset: string | undefined, size: number | string | undefined) {
  const end = Number(offset ?? 0) + Number(size);
  return { page: items.slice(Number(offset ?? 0), end), next: end < items.length ? String(end) : "" };
}
