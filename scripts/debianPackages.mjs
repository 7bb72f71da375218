// Programs from Debian that some tests need. Without one, those tests are skipped; in CI that is a failure.

import { spawnSync } from "node:child_process";
import { existsSync } from "node:fs";

/** `isService`: installing it changes the machine (a daemon, an account), which only CI may do. */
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

/** The account with which tests log in to the servers. It has no shell, no home and no files. */
export const testLogin = { username: "veldo-test", password: "pässword %1;x" };

const isRoot = process.getuid?.() === 0;
const hasAccount = () => spawnSync("id", [testLogin.username]).status === 0;

/** A server that checks a password of the system has to be started by root. */
const isUsable = ({ program, also = program, isService }) =>
  existsSync(program) && existsSync(also) && (!isService || (isRoot && hasAccount()));

/**
 * Undefined when it is not installed, or cannot be used.
 * @param {DebianNeed} need
 */
export function programOf(need) {
  return isUsable(needs[need]) ? needs[need].program : undefined;
}

/** Installs what is missing, where that is possible and allowed. */
export function ensureDebianPackages() {
  if (isCI && isRoot && !hasAccount()) makeAccount();
  const allowed = Object.values(needs).filter(({ isService }) => isCI || !isService);
  installPackages(allowed.filter((need) => !isUsable(need)).flatMap(({ packages }) => packages));
}

/** The packages without which some tests are skipped. */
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

/** Another installation may be under way, such as the system's own updates: its end is waited for. */
function aptGet(...args) {
  const options = {
    encoding: "utf8",
    stdio: ["ignore", "inherit", "pipe"],
    env: { ...process.env, DEBIAN_FRONTEND: "noninteractive" },
  };
  for (let tries = 0; tries < 60; tries++) {
    const { stderr } = spawnSync("apt-get", ["-qq", "-o", "DPkg::Lock::Timeout=600", ...args], options);
    // This lock has no such setting.
    if (!stderr.includes("lists/lock")) return void process.stderr.write(stderr);
    Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, 5_000);
  }
}
