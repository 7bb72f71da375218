// Runs Debian's OpenSSH, vsftpd and Samba, each with its own configuration and folder.

import { execFileSync } from "node:child_process";
import { generateKeyPairSync } from "node:crypto";
import { chmodSync, existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { programOf, testLogin } from "../../scripts/debianPackages.mjs";
import { contentOfFolder, type DriveServer, makeOpenFolder } from "./driveServer";
import { startFtpProxy, startTcpProxy, type TcpProxy } from "./proxies";
import { type RealServer, startRealServer } from "./realServer";

export interface FileServer extends DriveServer {
  /** Bypasses the fault injection. */
  directPort: number;
  /** The path of the drive's base folder on the disk. */
  folder: string;
}

/**
 * Creates a server's folder. Not in the tests' temporary folder, because the test user has no permission to enter it.
 * The subfolder "root" is what the server shares.
 */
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

/** `top` is the path of the shared folder as the client sees it. */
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
/** Shared by all test servers: a port may be reused, and the client remembers its host key. */
const hostKey = newHostKey();

/** `sftpOptions` are passed to OpenSSH's sftp-server. The host key is read anew for each connection. */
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
    // The default rules require a login shell, and the sandbox does not work in containers.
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
    // Samba lists the shares in its temporary folder, so the test user needs access to it.
    const smbd = ["env", `TMPDIR=${home}`, programOf("samba") ?? "smbd"];
    return [...smbd, "--foreground", "--no-process-group", `--configfile=${file}`];
  });
  const stop = () => {
    // Listing the shares starts a helper process that keeps running after the server has stopped.
    const helper = join(home, "state/samba-dcerpcd.pid");
    try {
      if (existsSync(helper)) process.kill(Number.parseInt(readFileSync(helper, "utf8"), 10));
    } catch {
      // The helper has already stopped.
    }
    return server.stop();
  };
  return asDrive(home, { ...server, stop }, await startTcpProxy(server.port), "Shelf");
}
