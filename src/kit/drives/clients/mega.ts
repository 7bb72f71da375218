// MEGA. Names and contents are encrypted on the device. Single folders cannot be listed, so the account's whole tree is
// fetched once per run and updated with this client's own changes.

import { ciphers } from "@/device/storage/ciphers";
import { cacheDirectory, files } from "@/device/storage/files";
import { createKey } from "../../records/recordKey";
import { dig, listAt, textAt } from "../../util/dig";
import { createQueue } from "../../util/serialQueue";
import {
  asDriveError,
  baseFolderOf,
  type DownloadTarget,
  type DriveClient,
  DriveError,
  type DriveFileInfo,
  type DriveSetup,
  segmentsOf,
} from "../driveClient";
import { statusError } from "../driveHttp";
import { base64UrlEncode } from "../mega/megaBytes";
import { hasCode, MegaChannel, NOT_FOUND } from "../mega/megaChannel";
import { chunksOf, decryptFile, encryptAttributes, encryptFile, encryptKey } from "../mega/megaCrypto";
import { FILE, FOLDER, type MegaNode, MegaTree } from "../mega/megaTree";
import type { ByteRange } from "../services/byteRanges";

/** The temporary handle of a folder that is being created. */
const NEW_FOLDER = "xxxxxxxx";

export class MegaUtil implements DriveClient {
  private readonly channel: MegaChannel;
  private readonly base: string[];
  private readonly inTurn = createQueue();
  private tree: MegaTree | undefined;

  constructor(private readonly setup: DriveSetup) {
    this.channel = new MegaChannel(setup);
    this.base = segmentsOf(baseFolderOf(setup.record));
  }

  async listFileInfos(folder: string): Promise<DriveFileInfo[]> {
    const nodes = await this.withTree((tree) => tree.list(this.pathOf(folder)));
    return nodes.map(({ name, size, directory, ts }) => ({
      name,
      size,
      type: directory ? "folder" : "file",
      modified: ts ? new Date(ts * 1_000).toISOString() : "",
    }));
  }

  async uploadFile(from: string, remotePath: string): Promise<void> {
    const path = this.pathOf(remotePath);
    await this.withTree((tree) => this.makeFolders(tree, path.slice(0, -1)));
    const { token, ...content } = await withTemporary(async (to) => {
      const { nodeKey, size } = await encryptFile({ from, to });
      return { key: nodeKey, size, token: await this.uploadData(to, size) };
    });
    const old = await this.withTree(async (tree) => {
      const parent = await this.makeFolders(tree, path.slice(0, -1));
      // Delete only these: two devices that upload at the same time must not delete each other's file.
      const before = tree.filesAt(path);
      await this.put(tree, token, { ...content, parent, name: path.at(-1) ?? "", directory: false });
      return before;
    });
    await this.withTree((tree) => {
      const isOld = ({ handle }: MegaNode) => old.some((node) => node.handle === handle);
      return this.remove(tree, tree.filesAt(path).filter(isOld));
    });
  }

  async downloadFile(remotePath: string, target: DownloadTarget): Promise<void> {
    const found = await this.withTree(async (tree) => {
      const node = tree.filesAt(this.pathOf(remotePath)).at(-1);
      return node && { node, reply: await this.channel.api({ a: "g", g: 1, ssl: 2, n: node.handle }) };
    });
    if (!found) throw new DriveError("missing", `File not found: ${remotePath}`);
    const address = textAt(found.reply, "g");
    if (!address.startsWith("http")) {
      throw new DriveError("other", "MEGA servers returned an invalid response, maybe caused by rate limit");
    }
    const size = Number(dig(found.reply, "s") ?? found.node.size);
    if (size === 0) return files.write(target.path, "");
    await withTemporary(async (path) => {
      const url = `${address}/0-${size - 1}`;
      const { status } = await this.setup.http.download({ url, accept: "any" }, { ...target, path });
      if (status === 509) throw new DriveError("other", "MEGA bandwidth limit reached");
      expectOk(status);
      await decryptFile({ from: path, to: target.path }, found.node.key);
    });
  }

  deleteFile(remotePath: string): Promise<void> {
    return this.withTree((tree) => this.remove(tree, tree.filesAt(this.pathOf(remotePath))));
  }

  startRun(): void {
    void this.inTurn(() => {
      this.tree = undefined;
    });
  }

  /** There are no open connections. The session is kept, and the tree is fetched anew. */
  async closeClients(): Promise<void> {
    this.startRun();
  }

  private pathOf(remotePath: string): string[] {
    return [...this.base, ...segmentsOf(remotePath)];
  }

  /**
   * Operations run one at a time, so that none works on a tree that is being fetched, and no folder is created twice.
   * One that fails because another device has deleted a node is tried again with a new tree.
   */
  private withTree<Result>(work: (tree: MegaTree) => Result | Promise<Result>): Promise<Result> {
    const attempt = async () => {
      try {
        this.tree ??= await this.loadTree();
        return await work(this.tree);
      } catch (error) {
        // The change may have been made although the reply was lost.
        this.tree = undefined;
        throw error;
      }
    };
    return this.inTurn(async () => {
      // Sign in first: a wrong password also fails with "not found", and must not be tried again.
      await this.channel.login();
      return attempt().catch((error) => (hasCode(error, NOT_FOUND) ? attempt() : Promise.reject(error)));
    });
  }

  private async loadTree(): Promise<MegaTree> {
    const reply = await this.channel.api({ a: "f", c: 1 });
    const tree = await MegaTree.read(reply, (await this.channel.login()).masterKey);
    await this.makeFolders(tree, this.base);
    return tree;
  }

  /** Answers the handle of the last one. */
  private async makeFolders(tree: MegaTree, path: string[]): Promise<string> {
    let parent = tree.root;
    for (const [depth, name] of path.entries()) {
      const [found] = tree.foldersAt(path.slice(0, depth + 1));
      const folder = { parent, name, directory: true, size: 0 };
      parent = found ?? (await this.put(tree, NEW_FOLDER, { ...folder, key: ciphers.randomBytes(16) }));
    }
    return parent;
  }

  /** Answers the new node's handle. */
  private async put(tree: MegaTree, token: string, node: Omit<MegaNode, "handle" | "ts">): Promise<string> {
    const { masterKey } = await this.channel.login();
    const sent = {
      h: token,
      t: node.directory ? FOLDER : FILE,
      a: encryptAttributes({ n: node.name }, node.key),
      k: encryptKey(node.key, masterKey),
    };
    const [made] = listAt(await this.channel.api({ a: "p", t: node.parent, n: [sent] }), "f");
    const handle = textAt(made, "h");
    if (!handle) throw invalidReply();
    tree.addToTree({ ...node, handle, ts: Number(dig(made, "ts")) || Math.floor(Date.now() / 1_000) });
    return handle;
  }

  private async remove(tree: MegaTree, nodes: MegaNode[]): Promise<void> {
    for (const node of nodes) {
      await this.channel.api({ a: "d", n: node.handle });
      tree.removeFromTree(node);
    }
  }

  /** Sends an encrypted file, and answers the token that makes a node of it. */
  private async uploadData(from: string, size: number): Promise<string> {
    const address = textAt(await this.channel.api({ a: "u", ssl: 2, s: size, ms: 0, r: 0, e: 0, v: 2 }), "p");
    if (!address) throw invalidReply();
    let token: Uint8Array = new Uint8Array();
    for (const range of chunksOf(size).filter(({ offset, length }) => length > 0 || offset === 0)) {
      const reply = await this.channel.persist(
        () => this.postChunk(address, from, range),
        (error) => asDriveError(error).trouble !== "busy",
      );
      const text = reply.text();
      if (/^-\d+$/.test(text)) {
        throw new DriveError(
          text === "-17" ? "full" : "other",
          `Server returned error ${text} while uploading`,
        );
      }
      token = reply.bytes;
    }
    if (token.length === 0) throw invalidReply();
    return base64UrlEncode(token);
  }

  /** From memory: on phones a streamed upload answers text, and this reply is binary. */
  private async postChunk(address: string, from: string, { offset, length }: ByteRange) {
    const reply = await this.setup.http.send({
      method: "POST",
      url: `${address}/${offset}`,
      headers: { "Content-Type": "application/octet-stream" },
      body: new Uint8Array(await files.readBytes(from, offset, length)),
      accept: "any",
    });
    expectOk(reply.status);
    return reply;
  }
}

const invalidReply = () => new DriveError("other", "Server returned a invalid response while uploading");

function expectOk(status: number): void {
  if (status !== 200)
    throw new DriveError(statusError(status).trouble, `MEGA returned a ${status} status code`);
}

/** Lends a temporary file for the encrypted form, and deletes it afterwards. */
async function withTemporary<Result>(work: (path: string) => Promise<Result>): Promise<Result> {
  const path = files.join(cacheDirectory, "temp", `mega_${createKey()}.tmp`);
  try {
    return await work(path);
  } finally {
    await files.remove(path).catch(() => {});
  }
}
