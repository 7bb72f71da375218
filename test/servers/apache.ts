// Runs Debian's Apache as a strict WebDAV server: it does not create missing folders, and a folder's URL must end in
// "/".

import { createHash } from "node:crypto";
import { chmodSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { programOf } from "../../scripts/debianPackages.mjs";
import { contentOfFolder, type DriveServer, makeOpenFolder } from "./driveServer";
import { startHttpProxy } from "./proxies";
import { startRealServer } from "./realServer";

const modules = [
  "mpm_event",
  "authn_core",
  "authn_file",
  "authz_core",
  "authz_user",
  "auth_basic",
  "dav",
  "dav_fs",
];
const login = { username: "reader", password: "pässword:1" };

export interface Apache extends DriveServer {
  /** Bypasses the fault injection; for files too large to be kept in memory. */
  directUrl: string;
  /** The path of the drive's base folder on the disk. */
  folder: string;
}

export async function startApache(): Promise<Apache> {
  // Not in the tests' temporary folder, because Apache's user has no permission to enter it.
  const home = mkdtempSync("/tmp/veldo-apache-");
  chmodSync(home, 0o755);
  for (const name of ["root/dav", "locks"]) makeOpenFolder(join(home, name));
  const digest = createHash("sha1").update(login.password).digest("base64");
  writeFileSync(join(home, "users"), `${login.username}:{SHA}${digest}\n`, { mode: 0o644 });

  const apache = await startRealServer((port) => {
    const configuration = `
      ServerRoot ${home}
      ServerName 127.0.0.1
      Listen 127.0.0.1:${port}
      PidFile pid
      ErrorLog errors
      ${modules.map((name) => `LoadModule ${name}_module /usr/lib/apache2/modules/mod_${name}.so`).join("\n")}
      ${process.getuid?.() === 0 ? "User nobody\nGroup nogroup" : ""}
      DocumentRoot ${home}/root
      DavLockDB ${home}/locks/db
      <Location /dav>
        Dav On
        AuthType Basic
        AuthName drive
        AuthUserFile ${home}/users
        Require valid-user
      </Location>`;
    writeFileSync(join(home, "apache.conf"), configuration);
    return [programOf("apache") ?? "apache2", "-f", join(home, "apache.conf"), "-DFOREGROUND"];
  });
  const proxy = await startHttpProxy(apache.port);
  const record = { url: `${proxy.url}/dav`, dir: "VeldoReader", ...login };
  const folder = join(home, "root/dav/VeldoReader");
  return {
    ...contentOfFolder(folder),
    record,
    refusedRecord: { ...record, password: "wrong" },
    faults: proxy,
    directUrl: `http://127.0.0.1:${apache.port}/dav`,
    folder,
    stop: async () => {
      await Promise.all([proxy.stop(), apache.stop()]);
      rmSync(home, { recursive: true, force: true });
    },
  };
}
