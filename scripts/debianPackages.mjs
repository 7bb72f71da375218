// Programs from Debian that some tests need. Without one, those tests are skipped; in CI that is a failure.

import { spawnSync } from "node:child_process";
import { existsSync } from "node:fs";

/** `isService`: installing it changes the machine (a daemon, an account), which only CI may do. */
const needs = {
  espeak: { program: "/usr/bin/espeak-ng", packages: ["espeak-ng"], isService: false },
  tesseract: { program: "/usr/bin/tesseract", packages: ["tesseract-ocr"], isService: false },
  apache: { program: "/usr/sbin/apache2", packages: ["apache2-bin"], isService: false },
};

/** @typedef {keyof typeof needs} DebianNeed */

export const isCI = Boolean(process.env.CI);

/**
 * Undefined when it is not installed.
 * @param {DebianNeed} need
 */
export function programOf(need) {
  return existsSync(needs[need].program) ? needs[need].program : undefined;
}

/** Installs what is missing, where that is possible and allowed. Answers the packages that are still missing. */
export function ensureDebianPackages() {
  const missing = () => Object.values(needs).filter(({ program }) => !existsSync(program));
  installPackages(missing().flatMap(({ packages, isService }) => (isCI || !isService ? packages : [])));
  return missing().flatMap(({ packages }) => packages);
}

/** @param {string[]} packages */
export function installPackages(packages) {
  if (packages.length === 0 || process.getuid?.() !== 0 || spawnSync("apt-get", ["--version"]).status !== 0)
    return;
  console.log(`Installing ${packages.join(", ")}...`);
  const options = { stdio: "inherit", env: { ...process.env, DEBIAN_FRONTEND: "noninteractive" } };
  spawnSync("apt-get", ["update", "-qq"], options);
  spawnSync("apt-get", ["install", "-y", "-qq", ...packages], options);
}
