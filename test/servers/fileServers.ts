// Debian's OpenSSH, vsftpd and Samba, each with a configuration and a folder of its own.

import { execFileSync } from "node:child_process";
import { generateKeyPairSync } from "node:crypto";
import { chmodSync, existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { programOf, testLogin } from "../../scripts/debianPackages.mjs";
import { contentOfFolder, type DriveServer, makeOpenFolder } from "./driveServer";
import { startFtpProxy, startTcpProxy, type TcpProxy } from "./proxies";
import { type RealServer, startRealServer } from "./realServer";

export interface FileServer extends DriveServer {
  /** Past the faults. */
  directPort: number;
  /** The base folder on the disk. */
  folder: string;
}

/** Not among the tests' own temporary folders, which the account may not enter. "root" is what is served. */
function makeHome(name: string): string {
  const home = mkdtempSync(`/tmp/veldo-${name}-`);
  chmodSync(home, 0o755);
  makeOpenFolder(join(home, "root"));
  return home;
}

function configure(home: string, text: string): string {
  writeFileSync(join(home, "conf"), `${text.replace(/^\s+/gm, "")}\n`);
  return join(home, "conf");
}

/** `top` is the path by which a client reaches the served folder. */
function asDrive(home: string, server: RealServer, proxy: TcpProxy, top: string): FileServer {
  const record = { url: "127.0.0.1", port: String(proxy.port), dir: `${top}/VeldoReader`, ...testLogin };
  const folder = join(home, "root/VeldoReader");
  return {
    ...contentOfFolder(folder),
    record,
    refusedRecord: { ...record, password: "wrong" },
    faults: proxy,
    directPort: server.port,
    folder,
    stop: async () => {
      await Promise.all([proxy.stop(), server.stop()]);
      rmSync(home, { recursive: true, force: true, maxRetries: 5 });
    },
  };
}

const newHostKey = () =>
  generateKeyPairSync("ec", { namedCurve: "P-256" }).privateKey.export({ type: "sec1", format: "pem" });
/** The same for all: a port may come twice, and its key is remembered. */
const hostKey = newHostKey();

/** `sftpOptions` are those of OpenSSH's sftp-server. The key is read anew for each connection. */
export async function startOpenSsh(sftpOptions = ""): Promise<FileServer & { changeKey(): void }> {
  const home = makeHome("openssh");
  const setKey = (key: string | Buffer) => writeFileSync(join(home, "key"), key, { mode: 0o600 });
  setKey(hostKey);
  mkdirSync("/run/sshd", { recursive: true, mode: 0o755 });
  const server = await startRealServer((port) => {
    const configuration = `
      ListenAddress 127.0.0.1:${port}
      HostKey ${home}/key
      PidFile none
      AllowUsers ${testLogin.username}
      PasswordAuthentication yes
      KbdInteractiveAuthentication no
      DisableForwarding yes
      MaxStartups 100
      LogLevel ERROR
      Subsystem sftp internal-sftp
      ForceCommand internal-sftp ${sftpOptions}`;
    return [programOf("openssh") ?? "sshd", "-D", "-e", "-f", configure(home, configuration)];
  });
  const drive = asDrive(home, server, await startTcpProxy(server.port), join(home, "root"));
  return { ...drive, changeKey: () => setKey(newHostKey()) };
}

export async function startVsftpd(): Promise<FileServer> {
  const home = makeHome("vsftpd");
  mkdirSync(join(home, "empty"));
  const server = await startRealServer((port) => {
    // Its own rules for logins want a shell, and a container does not allow its sandboxes.
    const configuration = `
      listen=YES
      listen_address=127.0.0.1
      listen_port=${port}
      anonymous_enable=NO
      local_enable=YES
      write_enable=YES
      pam_service_name=other
      local_root=${home}/root
      chroot_local_user=YES
      allow_writeable_chroot=YES
      secure_chroot_dir=${home}/empty
      delay_failed_login=0
      max_per_ip=0
      seccomp_sandbox=NO
      isolate=NO
      isolate_network=NO`;
    return [programOf("vsftpd") ?? "vsftpd", configure(home, configuration)];
  });
  return asDrive(home, server, await startFtpProxy(server.port), "");
}

export async function startSamba(): Promise<FileServer> {
  const home = makeHome("samba");
  const places = ["private dir", "lock directory", "state directory", "cache directory", "pid directory"];
  mkdirSync(join(home, "state"));
  const server = await startRealServer((port) => {
    const configuration = `
      [global]
      server role = standalone server
      interfaces = 127.0.0.1
      bind interfaces only = yes
      smb ports = ${port}
      disable netbios = yes
      load printers = no
      disable spoolss = yes
      ${places.map((place) => `${place} = ${home}/state`).join("\n")}
      ncalrpc dir = ${home}/state/ncalrpc
      log file = ${home}/state/log
      [Shelf]
      path = ${home}/root
      read only = no`;
    const file = configure(home, configuration);
    const input = `${testLogin.password}\n`.repeat(2);
    execFileSync("smbpasswd", ["-c", file, "-s", "-a", testLogin.username], { input });
    // The shares are listed in its temporary folder, which the account must be able to enter.
    const smbd = ["env", `TMPDIR=${home}`, programOf("samba") ?? "smbd"];
    return [...smbd, "--foreground", "--no-process-group", `--configfile=${file}`];
  });
  const stop = () => {
    // A listing of the shares starts a helper, which outlives the server.
    const helper = join(home, "state/samba-dcerpcd.pid");
    try {
      if (existsSync(helper)) process.kill(Number.parseInt(readFileSync(helper, "utf8"), 10));
    } catch {
      // It has ended by itself.
    }
    return server.stop();
  };
  return asDrive(home, { ...server, stop }, await startTcpProxy(server.port), "Shelf");
}
