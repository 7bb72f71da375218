// SMB through Samba's smbclient, which is run once for each operation. Its command line, which every user of the
// computer can read, has no password; the command goes to its input, where only a line's end can begin another.

import { type ChildProcess, spawn } from "node:child_process";
import { once } from "node:events";
import { open } from "node:fs/promises";
import type { RemoteEntry, RemoteLogin, RemoteTrouble } from "../../src/device/host/hostProtocol";
import { type Connection, type Progress, RemoteFailure } from "./connection";

/** The program would take the rest of a longer line for the next command. */
const LONGEST_COMMAND = 1_000;
/** The file of a transfer is handed over open, so that its name needs no quoting. */
const HANDED_FILE = "/dev/fd/3";

const troubles: [RegExp, RemoteTrouble][] = [
  [/LOGON|PASSWORD|ACCOUNT/, "refused"],
  [/DISK_FULL|QUOTA/, "full"],
  [/OBJECT_(NAME|PATH)_NOT_FOUND|NO_SUCH_FILE/, "missing"],
  [/CONNECTION|UNREACHABLE|TIMEOUT|NETWORK_RESPONSE|END_OF_FILE|PIPE_BROKEN/, "unreachable"],
];

export class SmbConnection implements Connection {
  private child: ChildProcess | undefined;

  constructor(private readonly login: RemoteLogin) {}

  async open(): Promise<void> {
    await this.run([this.service("IPC$")], "");
  }

  async list(path: string): Promise<RemoteEntry[]> {
    if (path === "/") {
      const shares = await this.run(["--grepable", `--list=${this.service("")}`], "");
      // The program says nothing of a listing that failed. A whole one has the share that every server has.
      if (!shares.some((line) => line.startsWith("IPC|"))) {
        throw new RemoteFailure("other", `The shares were not listed: ${shares.join(" ").trim()}`);
      }
      const names = shares.flatMap((line) => /^Disk\|([^|]+)\|/.exec(line)?.[1] ?? []);
      return names.map((name) => ({ name, size: 0, type: "folder", modified: "" }));
    }
    const lines = await this.command(path, `ls "${inShare(path)}\\*"`);
    return lines.flatMap(entryOf).filter(({ name }) => name !== "." && name !== "..");
  }

  async makeFolder(path: string): Promise<void> {
    await this.command(path, `mkdir "${inShare(path)}"`);
  }

  async remove(path: string): Promise<void> {
    await this.command(path, `del "${inShare(path)}"`);
  }

  async rename(path: string, to: string): Promise<void> {
    await this.command(path, `rename "${inShare(path)}" "${inShare(to)}" -f`);
  }

  upload(file: string, path: string, progress: Progress): Promise<void> {
    return this.transfer(path, `put ${HANDED_FILE} "${inShare(path)}"`, file, "r", progress);
  }

  download(path: string, file: string, progress: Progress): Promise<void> {
    return this.transfer(path, `get "${inShare(path)}" ${HANDED_FILE}`, file, "w", progress);
  }

  close(): void {
    this.child?.kill();
  }

  private async transfer(path: string, command: string, file: string, mode: "r" | "w", progress: Progress) {
    const handle = await open(file, mode);
    // smbclient reports no progress, and has its own timeout.
    const watch = setInterval(async () => progress((await handle.stat().catch(() => {}))?.size ?? 0), 250);
    try {
      await this.command(path, command, handle.fd);
    } finally {
      clearInterval(watch);
      await handle.close();
    }
  }

  private command(path: string, command: string, file?: number): Promise<string[]> {
    if (Buffer.byteLength(command) > LONGEST_COMMAND)
      throw new RemoteFailure("other", "The path is too long");
    return this.run([this.service(path.split("/")[1] ?? "")], `${command}\n`, file);
  }

  private service(share: string): string {
    return `//${this.login.host}/${share}`;
  }

  private async run(target: string[], input: string, file?: number): Promise<string[]> {
    const { port, username, password } = this.login;
    const options = ["--configfile=/dev/null", "--workgroup=WORKGROUP", "--timeout=30", `--port=${port}`];
    const user = [`--user=${username}`, ...(password ? [] : ["--no-pass"])];
    const child = spawn("smbclient", [...target, ...options, ...user], {
      env: { ...process.env, PASSWD: password },
      stdio: ["pipe", "pipe", "pipe", file ?? "ignore"],
    });
    this.child = child;
    child.stdin?.on("error", () => {}).end(input);
    const [[status], ...outputs] = await Promise.all([
      once(child, "close"),
      ...[child.stdout, child.stderr].map((stream) => stream?.toArray().catch(() => [])),
    ]).catch(() => {
      throw new RemoteFailure("unavailable", "smbclient is not installed");
    });
    const lines = outputs.flatMap((chunks) => String(Buffer.concat(chunks ?? [])).split("\n"));
    // Some commands fail and end with 0 all the same. Lines that only name files say nothing of that.
    const complaint = lines.find(
      (line) => !/^( {2}|Disk\||(put|get)ting file )/.test(line) && /NT_STATUS_/.test(line),
    );
    if (status === 0 && !complaint) return lines;
    throw failureOf(complaint ?? lines.join(" ").trim());
  }
}

/** The path after its share. Refuses what no share allows: a quote would end the name, a star would match others. */
function inShare(path: string): string {
  if (/["*?<>|:\\]/.test(path)) throw new RemoteFailure("other", `Not a name on a share: ${path}`);
  return path.replace(/^\/[^/]*/, "").replaceAll("/", "\\");
}

/** A listing's line: the name, seven places of attributes, at least eight for the size, and the time. */
function entryOf(line: string): RemoteEntry[] {
  const [, head, size, modified] = /^ {2}(.* )(\d+) {2}(\w{3} \w{3} [ \d]\d [\d:]{8} \d+)$/s.exec(line) ?? [];
  if (!head || !size || !modified) return [];
  const named = head.slice(0, -1 - Math.max(0, 8 - size.length));
  const type = named.slice(-7).includes("D") ? "folder" : "file";
  return [{ name: named.slice(0, -7).trimEnd(), size: Number(size), type, modified }];
}

function failureOf(complaint: string): RemoteFailure {
  if (/^do_connect|^protocol negotiation/.test(complaint)) return new RemoteFailure("unreachable", complaint);
  const status = /NT_STATUS_\w+/.exec(complaint)?.[0] ?? "";
  return new RemoteFailure(troubles.find(([words]) => words.test(status))?.[1] ?? "other", complaint);
}
