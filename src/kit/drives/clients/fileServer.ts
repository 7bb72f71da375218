// SFTP, FTP and SMB. The device layer speaks the protocols, so one client does for all three.

import {
  type RemoteFiles,
  type RemoteLogin,
  type RemoteOrder,
  remoteFiles,
} from "@/device/network/remoteFiles";
import { randomUuid } from "../../util/signing";
import {
  baseFolderOf,
  type DownloadTarget,
  type DriveClient,
  DriveError,
  type DriveFileInfo,
  type DriveSetup,
  type DriveTrouble,
  fieldOf,
  segmentsOf,
} from "../driveClient";

const CHANGED_KEY =
  "The server's key has changed, so it may be another server. If you know why, remove this data source and add it again.";
const NO_SMB = "SMB needs Samba's program smbclient, which is not installed on this computer.";

const asideName = () => `veldo-upload-${randomUuid()}.part`;
/**
 * Must accept whatever asideName produces: the hex digits and dashes of a UUID between the fixed
 * prefix and ".part".
 */
const isAside = (name: string) => /^veldo-upload-[\da-f-]+\.part$/.test(name);

/**
 * An error that is not a DriveError never matches, so the handlers below pass it on.
 */
const has = (error: unknown, ...troubles: DriveTrouble[]) =>
  error instanceof DriveError && troubles.includes(error.trouble);

/**
 * Each operation becomes an order for run, which turns a failed reply into a DriveError. The
 * methods then decide by its trouble whether to repair something, ignore it or pass it on. The
 * subclasses differ only in protocol and usual port.
 */
class FileServerClient implements DriveClient {
  private readonly remote: RemoteFiles;
  private readonly dir: string;
  /** Temporary files of interrupted uploads, to be deleted when the server can be reached again. */
  private readonly leftovers: string[] = [];

  constructor({ record, patience }: DriveSetup, protocol: RemoteLogin["protocol"], usualPort: number) {
    const login = {
      protocol,
      host: fieldOf(record, "url").trim(),
      port: Number.parseInt(fieldOf(record, "port"), 10) || usualPort,
      username: fieldOf(record, "username"),
      password: fieldOf(record, "password"),
    };
    this.remote = remoteFiles(login, patience);
    this.dir = baseFolderOf(record);
  }

  /**
   * A folder that is missing is created and reported as empty. If creating it fails, the answer is
   * still an empty list, as there is nothing to read either way.
   */
  async listFileInfos(folder: string): Promise<DriveFileInfo[]> {
    const path = pathOf(this.dir, folder);
    try {
      // Uploads that are under way or were cut off, also those of other devices, must not show up
      // as files.
      return (await this.run({ verb: "list", path })).filter(({ name }) => !isAside(name));
    } catch (error) {
      if (!has(error, "missing")) throw error;
      await this.run({ verb: "makeFolder", path }).catch(() => {});
      return [];
    }
  }

  /** Under a temporary name first: a lost connection must not destroy the only copy. */
  async uploadFile(file: string, remotePath: string): Promise<void> {
    // After the pop, `names` holds only the folders: "VeldoReader" and "book/1.epub" leave
    // VeldoReader and book, with "1.epub" as the name.
    const names = segmentsOf(this.dir, remotePath);
    const name = names.pop() ?? "";
    const [folder, aside] = [pathOf(...names), asideName()];
    const upload = () => this.run({ verb: "upload", file, path: pathOf(folder, aside) });
    try {
      // The folders usually exist, so they are created only after a first attempt has failed.
      // "other" counts too, because a server need not say clearly that a folder is missing. A
      // second failure goes to the outer handler.
      await upload().catch(async (error) => {
        if (!has(error, "missing", "other")) throw error;
        await this.makeFolders(names);
        await upload();
      });
      // The real name is touched only now, when the whole file is on the server.
      await this.replace(folder, aside, name);
    } catch (error) {
      // Noted even if the temporary file may never have come into being, since tidy ignores failed
      // removals. On a full drive it is removed at once, as it may be taking the space; otherwise
      // the next successful upload clears it.
      this.leftovers.push(pathOf(folder, aside));
      if (has(error, "full")) await this.tidy();
      throw error;
    }
    await this.tidy();
  }

  async downloadFile(remotePath: string, { path: file, onProgress }: DownloadTarget): Promise<void> {
    await this.run({ verb: "download", path: pathOf(this.dir, remotePath), file }, onProgress);
  }

  async deleteFile(remotePath: string): Promise<void> {
    await this.run({ verb: "remove", path: pathOf(this.dir, remotePath) });
  }

  closeClients(): Promise<void> {
    return this.remote.close();
  }

  /** Creating a folder that exists fails. If anything else is wrong, the upload fails too. */
  private async makeFolders(names: string[]): Promise<void> {
    // From the top down, as a folder needs its parent: for a and b, first /a, then /a/b.
    for (const at of names.keys()) {
      await this.run({ verb: "makeFolder", path: pathOf(...names.slice(0, at + 1)) }).catch((error) => {
        if (!has(error, "missing", "other")) throw error;
      });
    }
  }

  /**
   * First tries a plain rename, which is enough where the server overwrites. Otherwise the old
   * file steps aside, the new one takes its name, and the old one is noted for deletion.
   */
  private async replace(folder: string, aside: string, name: string): Promise<void> {
    const rename = (from: string, to: string) =>
      this.run({ verb: "rename", path: pathOf(folder, from), to: pathOf(folder, to) });
    try {
      await rename(aside, name);
    } catch (error) {
      if (!has(error, "missing", "other")) throw error;
      // Some servers do not rename over an existing file: move the old one aside, and delete it afterwards.
      const there = (await this.run({ verb: "list", path: folder })).filter(({ type }) => type === "file");
      // Only if both files are there can the existing target be the reason for the failure. In any
      // other case the first error is the true one, and nothing is moved.
      if (![aside, name].every((wanted) => there.some((entry) => entry.name === wanted))) throw error;
      const old = `veldo-replaced-${randomUuid()}`;
      await rename(name, old);
      // If the new file cannot take the name, the old one gets it back, and the failure still
      // reaches uploadFile.
      await rename(aside, name).catch(async (failure) => {
        await rename(old, name);
        throw failure;
      });
      this.leftovers.push(pathOf(folder, old));
    }
  }

  private async tidy(): Promise<void> {
    // The splice empties the list before the first removal, so each path is tried once and a path
    // added meanwhile waits for the next call.
    for (const path of this.leftovers.splice(0)) await this.run({ verb: "remove", path }).catch(() => {});
  }

  /**
   * A reply holds either entries or a trouble with its message. A changed key is a refusal to the
   * callers, with advice of its own.
   */
  private async run(order: RemoteOrder, onProgress?: (bytes: number) => void): Promise<DriveFileInfo[]> {
    const reply = await this.remote.run(order, onProgress);
    if ("entries" in reply) return reply.entries;
    const { trouble, message } = reply;
    if (trouble === "changedKey") throw new DriveError("refused", message, CHANGED_KEY);
    throw new DriveError(trouble, message, trouble === "unavailable" ? NO_SMB : undefined);
  }
}

/**
 * Joins all parts into one absolute path; with no segments at all it is "/".
 */
const pathOf = (...paths: string[]) => `/${segmentsOf(...paths).join("/")}`;

export class SftpUtil extends FileServerClient {
  constructor(setup: DriveSetup) {
    super(setup, "sftp", 22);
  }
}

export class FtpUtil extends FileServerClient {
  constructor(setup: DriveSetup) {
    super(setup, "ftp", 21);
  }
}

/** The first name of the base folder is the share; without one, the shares are listed as folders. */
export class SmbUtil extends FileServerClient {
  constructor(setup: DriveSetup) {
    super(setup, "smb", 445);
  }
}
