// Where this Node has no SQLite of its own, the tests also use the oldest version that the README names: the app runs on
// both, and each opens what the other has written.

import { spawnSync } from "node:child_process";
import { existsSync } from "node:fs";
import { join } from "node:path";
import { toSpawn } from "./prepare.mjs";

const system = process.platform === "win32" ? "win" : process.platform;
const name = `node-${system}-${process.arch}`;
const version = "22.18.0";
const folder = join(import.meta.dirname, "..", "build", `node-${version}`);
const program = join(folder, "node_modules", name, "bin", "node");

export function installSecondNode() {
  if (process.getBuiltinModule("node:sqlite") || existsSync(program)) return;
  const options = ["--no-save", "--no-audit", "--no-fund", "--loglevel=error"];
  const command = ["npm", "install", "--prefix", folder, ...options, `${name}@${version}`];
  spawnSync(...toSpawn(command, { stdio: "inherit" }));
}

/** The programs of all Nodes to test with. */
export const nodes = [process.execPath, ...(existsSync(program) ? [program] : [])];
