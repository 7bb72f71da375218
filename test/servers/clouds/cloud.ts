// What the small servers of the sign-in drives share: a tree of files with ids, a token, and addresses that they hand
// out for one transfer. A request's host arrives as the first name of its path.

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

/** With signs that an address must encode. */
export const TOKEN = "to+ken/=&1";

export interface Item {
  id: string;
  name: string;
  parent?: Item;
  /** A folder has none. */
  bytes?: Buffer;
  /** Grows with every change of any item. */
  modified: number;
  isTrashed?: boolean;
}

export interface CloudCall extends SmallRequest {
  /** Method, host and path, as "GET api.example.org/files". */
  route: string;
  query: Record<string, string>;
}

type Answer = (call: CloudCall) => SmallReply | Promise<SmallReply>;

export class Cloud implements DriveServer {
  readonly root: Item;
  readonly items = new Map<string, Item>();
  record: CloudToken = { access_token: TOKEN };
  refusedRecord: CloudToken = { access_token: "wrong", refresh_token: "wrong" };
  /** No file finds room. */
  isFull = false;
  /** Calls that the service turns down in its own words, where it has any beside a status. */
  declines: (call: CloudCall) => boolean = () => false;
  faults!: SmallServer;
  private readonly links = new Map<string, Answer>();
  private lastId = 1_000;
  private changes = 0;

  constructor(
    /** Where the sync's folders are expected. */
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

  /** Also beside another of that name. */
  add(parent: Item | undefined, name: string, bytes?: Buffer): Item {
    if (!parent) throw new Error("No such folder");
    const item = { id: String(++this.lastId), name, parent, bytes, modified: ++this.changes };
    this.items.set(item.id, item);
    return item;
  }

  replace(item: Item, bytes?: Buffer): Item {
    return Object.assign(item, { bytes, modified: ++this.changes });
  }

  /** Makes missing folders, and replaces. */
  put(path: string, bytes?: Buffer): Item {
    const item = namesOf(path).reduce((at, name) => this.child(at, name) ?? this.add(at, name), this.root);
    return this.replace(item, bytes);
  }

  remove(item: Item | undefined): boolean {
    return this.items.delete(item?.id ?? "");
  }

  /** Content that the service has already, by a digest in either case. */
  known(algorithm: string, digest: string): Buffer | undefined {
    return [...this.items.values()].find(
      ({ bytes }) => bytes && digestOf(algorithm, bytes) === digest.toLowerCase(),
    )?.bytes;
  }

  /** An address of its own for one transfer. */
  link(answer: Answer): string {
    const at = `transfer.example.org/${randomUUID()}`;
    this.links.set(at, answer);
    return `${this.faults.url}/${at}`;
  }

  /** The same for a host that is not the service's, and so must not be shown the token. */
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

/** A form's text fields, and its file when that comes last, as the services demand. */
export async function partsOf(call: CloudCall): Promise<{ fields: Record<string, string>; file?: Buffer }> {
  const parts = await formOf(call);
  const file = parts.at(-1)?.name === "file" ? parts.pop()?.bytes : undefined;
  return { fields: Object.fromEntries(parts.map(({ name, bytes }) => [name, String(bytes)])), file };
}

/** The whole of a file, or the range that is asked for. */
export function served(bytes: Buffer | undefined, { headers }: CloudCall): SmallReply {
  if (!bytes) return { status: 404 };
  const [, first, last] = /^bytes=(\d+)-(\d+)$/.exec(headers.range ?? "") ?? [];
  if (!last) return { body: bytes };
  const body = bytes.subarray(Number(first), Number(last) + 1);
  return { status: 206, body, headers: { "content-range": `bytes ${first}-${last}/${bytes.length}` } };
}

/** A page from an offset, and where the next begins; empty when there is none. */
export function pageOf(items: Item[], offset: string | undefined, size: number | string | undefined) {
  const end = Number(offset ?? 0) + Number(size);
  return { page: items.slice(Number(offset ?? 0), end), next: end < items.length ? String(end) : "" };
}
