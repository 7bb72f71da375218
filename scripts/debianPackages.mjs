// Debian packages with programs that some tests need. Tests whose program is missing are skipped; in CI, skipped tests
// count as a failure.

import { spawnSync } from "node:child_process";
import { existsSync } from "node:fs";

/**
 * `isService`: the package changes the system (it starts a daemon or needs a user account), so it is only installed in
 * CI.
 */
const needs = {
  espeak: { program: "/usr/bin/espeak-ng", packages: ["espeak-ng"], isService: false },
  tesseract: { program: "/usr/bin/tesseract", packages: ["tesseract-ocr"], isService: false },
  zip: { program: "/usr/bin/zip", packages: ["zip"], isService: false },
  unzip: { program: "/usr/bin/unzip", packages: ["unzip"], isService: false },
  apache: { program: "/usr/sbin/apache2", packages: ["apache2-bin"], isService: false },
  lighttpd: {
    program: "/usr/sbin/lighttpd",
    also: "/usr/lib/lighttpd/mod_webdav.so",
    packages: ["lighttpd", "lighttpd-mod-webdav"],
    isService: true,
  },
  openssh: { program: "/usr/sbin/sshd", packages: ["openssh-server"], isService: true },
  vsftpd: { program: "/usr/sbin/vsftpd", packages: ["vsftpd"], isService: true },
  samba: {
    program: "/usr/sbin/smbd",
    also: "/usr/bin/smbclient",
    packages: ["samba", "smbclient"],
    isService: true,
  },
};

/** @typedef {keyof typeof needs} DebianNeed */

export const isCI = Boolean(process.env.CI);

/** The system user that tests log in with. It has no shell and no home folder. */
export const testLogin = { username: "veldo-test", password: "pässword %1;x" };

const isRoot = process.getuid?.() === 0;
const hasAccount = () => spawnSync("id", [testLogin.username]).status === 0;

/** Servers that check system passwords must be started by root. */
const isUsable = ({ program, also = program, isService }) =>
  existsSync(program) && existsSync(also) && (!isService || (isRoot && hasAccount()));

/**
 * The program's path; undefined if it is not installed or cannot be used.
 * @param {DebianNeed} need
 */
export function programOf(need) {
  return isUsable(needs[need]) ? needs[need].program : undefined;
}

/** Installs missing packages, if this is possible and allowed. */
export function ensureDebianPackages() {
  if (isCI && isRoot && !hasAccount()) makeAccount();
  const allowed = Object.values(needs).filter(({ isService }) => isCI || !isService);
  installPackages(allowed.filter((need) => !isUsable(need)).flatMap(({ packages }) => packages));
}

/** The packages whose tests will be skipped. */
export const missingPackages = () =>
  Object.values(needs)
    .filter((need) => !isUsable(need))
    .flatMap(({ packages }) => packages);

function makeAccount() {
  const { username, password } = testLogin;
  const bare = ["--system", "--no-create-home", "--home-dir", "/", "--shell", "/usr/sbin/nologin"];
  spawnSync("/usr/sbin/useradd", [...bare, username], { stdio: "inherit" });
  spawnSync("/usr/sbin/chpasswd", { input: `${username}:${password}\n` });
}

/** @param {string[]} packages */
export function installPackages(packages) {
  if (packages.length === 0 || !isRoot || spawnSync("apt-get", ["--version"]).status !== 0) return;
  console.log(`Installing ${packages.join(", ")}...`);
  aptGet("update");
  aptGet("install", "-y", ...packages);
}

/** Runs apt-get, and waits if another process, such as an automatic update, holds the package manager's lock. */
function aptGet(...args) {
  const options = {
    encoding: "utf8",
    stdio: ["ignore", "inherit", "pipe"],
    env: { ...process.env, DEBIAN_FRONTEND: "noninteractive" },
  };
  for (let tries = 0; tries < 60; tries++) {
    const { stderr } = spawnSync("apt-get", ["-qq", "-o", "DPkg::Lock::Timeout=600", ...args], options);
    // `DPkg::Lock::Timeout` does not apply to the lock on the package lists, so retry.
    if (!stderr.includes("lists/lock")) return void process.stderr.write(stderr);
    Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, 5_000);
  }
}
