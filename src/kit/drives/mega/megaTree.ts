// An account's nodes with their names and keys decrypted. MEGA allows duplicate names, which appear when two devices
// work at the same time: folders of one name are read as one, and of files with one name the newest counts.

import { dig, listAt, textAt } from "../../util/dig";
import { inSlices } from "../../util/inSlices";
import { DriveError } from "../driveClient";
import { decryptAttributes, decryptKey } from "./megaCrypto";

export const FILE = 0;
export const FOLDER = 1;
const ROOT = 2;

export interface MegaNode {
  handle: string;
  parent: string;
  name: string;
  directory: boolean;
  size: number;
  /** Seconds; 0 when the service does not say. */
  ts: number;
  key: Uint8Array;
}

export class MegaTree {
  private readonly children = new Map<string, MegaNode[]>();

  private constructor(readonly root: string) {}

  /** From the reply to "f". A node that the master key cannot decrypt is left out, with all below it. */
  static async read(reply: unknown, masterKey: Uint8Array): Promise<MegaTree> {
    const listed = listAt(reply, "f");
    const root = listed.findLast((raw) => dig(raw, "t") === ROOT);
    if (!root) throw new DriveError("other", "MEGA root folder not found");
    const tree = new MegaTree(textAt(root, "h"));
    await inSlices(listed, (raw) => {
      const node = importNode(raw, masterKey);
      if (node) tree.addToTree(node);
    });
    return tree;
  }

  addToTree(node: MegaNode): void {
    const siblings = this.children.get(node.parent);
    if (siblings) siblings.push(node);
    else this.children.set(node.parent, [node]);
  }

  removeFromTree({ parent, handle }: MegaNode): void {
    const siblings = this.children.get(parent) ?? [];
    this.children.set(
      parent,
      siblings.filter((node) => node.handle !== handle),
    );
  }

  /** The handles of all folders at a path from the root. */
  foldersAt(path: string[]): string[] {
    let handles = [this.root];
    for (const name of path) {
      const found = this.below(handles).filter((node) => node.directory && node.name === name);
      handles = found.map(({ handle }) => handle);
    }
    return handles;
  }

  /** All files at a path from the root, the newest last. */
  filesAt(path: string[]): MegaNode[] {
    return this.below(this.foldersAt(path.slice(0, -1)))
      .filter((node) => !node.directory && node.name === path.at(-1))
      .sort((a, b) => a.ts - b.ts);
  }

  /** Each name once as a file and once as a folder. */
  list(path: string[]): MegaNode[] {
    const newest = new Map<string, MegaNode>();
    for (const node of this.below(this.foldersAt(path))) {
      const id = `${node.directory}/${node.name}`;
      if (node.ts >= (newest.get(id)?.ts ?? 0)) newest.set(id, node);
    }
    return [...newest.values()];
  }

  private below(handles: string[]): MegaNode[] {
    return handles.flatMap((handle) => this.children.get(handle) ?? []);
  }
}

/** A shared node has a key for each user. */
function importNode(raw: unknown, masterKey: Uint8Array): MegaNode | undefined {
  for (const entry of textAt(raw, "k").split("/")) {
    try {
      const key = decryptKey(entry.slice(entry.lastIndexOf(":") + 1), masterKey);
      if (key.length !== 16 && key.length !== 32) continue;
      const attributes = decryptAttributes(textAt(raw, "a"), key);
      if (!attributes) continue;
      return {
        handle: textAt(raw, "h"),
        parent: textAt(raw, "p"),
        name: textAt(attributes, "n"),
        directory: dig(raw, "t") !== FILE,
        size: Number(dig(raw, "s")) || 0,
        ts: Number(dig(raw, "ts")) || 0,
        key,
      };
    } catch {
      // Invalid Base64, or incomplete blocks: try the next key.
    }
  }
  return undefined;
}
