// The folders that the app may use, by name, and the only way from an address of the app to a path of this computer.
// An address is `file:///ROOT/rest`; its segments are percent-encoded. What it names always lies below its root.

import { createHash, randomBytes } from "node:crypto";
import { lstatSync, mkdirSync, readFileSync, realpathSync } from "node:fs";
import { basename, dirname, join, resolve, sep } from "node:path";
import type { Failure } from "../src/device/host/hostProtocol";
import { replaceFile } from "./replaceFile";

export class HostFailure extends Error {
  constructor(
    readonly code: Failure["code"],
    message: string,
  ) {
    super(message);
  }
}

interface Root {
  path: string;
  isWritable: boolean;
  /** Where it is given, all else below the root is out of reach. */
  only?: ReadonlySet<string>;
}

export class Paths {
  private readonly roots = new Map<string, Root>();

  /** Remembers the picked folders, so that they can be scanned again after a restart. */
  private readonly pickedFile: string;

  constructor(dataFolder: string, assetFolder: string) {
    this.roots.set("documents", { path: join(dataFolder, "documents"), isWritable: true });
    this.roots.set("cache", { path: join(dataFolder, "cache"), isWritable: true });
    this.roots.set("assets", { path: assetFolder, isWritable: false });
    for (const [name, root] of this.roots) if (name !== "assets") mkdirSync(root.path, { recursive: true });
    this.pickedFile = join(dataFolder, "folders.json");
    for (const [name, path] of Object.entries(this.readPicked()))
      this.roots.set(name, { path, isWritable: false });
  }

  root(name: string): string {
    const root = this.roots.get(name);
    if (!root) throw new HostFailure("missing", `No folder named ${name}`);
    return root.path;
  }

  /** Lets the app read a folder that its user picked; the address stays the same for the same folder. */
  addPickedFolder(path: string): string {
    const full = realpathSync(path);
    const name = `picked-${createHash("sha256").update(full).digest("hex").slice(0, 16)}`;
    this.roots.set(name, { path: full, isWritable: false });
    replaceFile(this.pickedFile, JSON.stringify({ ...this.readPicked(), [name]: full }, null, 2));
    return `file:///${name}/`;
  }

  private readPicked(): Record<string, string> {
    try {
      return JSON.parse(readFileSync(this.pickedFile, "utf8"));
    } catch {
      return {};
    }
  }

  /** A single file that was opened with the app, as a read-only address. */
  addOpenedFile(path: string): string {
    const full = realpathSync(path);
    const name = `opened-${randomBytes(6).toString("hex")}`;
    this.roots.set(name, { path: dirname(full), isWritable: false, only: new Set([full]) });
    return `file:///${name}/${encodeURIComponent(basename(full))}`;
  }

  /** Lets the app read these files of a folder, in place of those of the last scan; answers the folder's address. */
  allowFound(folder: string, only: ReadonlySet<string>): string {
    this.roots.set("found", { path: folder, isWritable: false, only });
    return "file:///found/";
  }

  /** Lets the app read and write its folder in iCloud, as long as there is one; answers its address. */
  allowCloud(folder: string | undefined): string | null {
    if (folder) this.roots.set("cloud", { path: folder, isWritable: true });
    else this.roots.delete("cloud");
    return folder ? "file:///cloud/" : null;
  }

  forRead(address: string): string {
    return this.locate(address).path;
  }

  forWrite(address: string): string {
    const { path, root } = this.locate(address);
    if (!root.isWritable) throw new HostFailure("denied", "This folder can only be read");
    return path;
  }

  /** Like `forWrite`, for what removes or replaces: never the root folder itself. */
  forChange(address: string): string {
    const path = this.forWrite(address);
    if (path === this.locate(address).root.path)
      throw new HostFailure("denied", "The app's own folder stays");
    return path;
  }

  private locate(address: string): { path: string; root: Root } {
    const match = /^file:\/\/\/([^/]+)(?:\/(.*))?$/s.exec(address);
    if (!match?.[1]) throw new HostFailure("denied", "Not an address of the app's folders");
    const root = this.roots.get(decode(match[1]));
    if (!root) throw new HostFailure("missing", "No such folder");
    const segments = (match[2] ?? "").split("/").filter(Boolean).map(decode);
    for (const segment of segments) {
      if (
        segment === ".." ||
        segment === "." ||
        /[/\\\0]/.test(segment) ||
        (sep === "\\" && segment.includes(":"))
      ) {
        throw new HostFailure("denied", "A name in this address is not allowed");
      }
    }
    const path = resolve(root.path, ...segments);
    if (root.only && !root.only.has(path))
      throw new HostFailure("denied", "The scan has not found this file");
    if (!isBelow(followLinks(path), followLinks(root.path))) {
      throw new HostFailure("denied", "This address leads out of its folder");
    }
    return { path, root };
  }
}

function decode(segment: string): string {
  try {
    return decodeURIComponent(segment);
  } catch {
    throw new HostFailure("denied", "A name in this address is not allowed");
  }
}

function isBelow(path: string, root: string): boolean {
  return path === root || path.startsWith(root.endsWith(sep) ? root : root + sep);
}

/** The real path of the deepest part that exists, with the rest as it is. */
function followLinks(path: string): string {
  try {
    return realpathSync(path);
  } catch {
    const parent = dirname(path);
    if (parent === path) return path;
    // A link that leads nowhere yet would lead somewhere after the write.
    if (isLink(path)) throw new HostFailure("denied", "This address is a broken link");
    return join(followLinks(parent), basename(path));
  }
}

function isLink(path: string): boolean {
  try {
    return lstatSync(path).isSymbolicLink();
  } catch {
    return false;
  }
}
