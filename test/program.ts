// The app as `npm start` runs it, in a process of its own.

import { type ChildProcess, execFileSync, spawn } from "node:child_process";
import { once } from "node:events";
import { rmSync } from "node:fs";
import { join } from "node:path";
import { createInterface } from "node:readline";

const project = join(import.meta.dirname, "..");

export interface Program {
  /** Answers the first line that it writes. */
  start: (options: string[], env?: NodeJS.ProcessEnv) => Promise<{ line: string; child: ChildProcess }>;
  /** Kills all that was started, and removes the build. */
  end: () => void;
}

export function buildProgram(): Program {
  // Beside the usual build, where it finds the same packages and the app's page.
  const program = join(project, "build", `test-${process.pid}.js`);
  const options = ["--bundle", "--platform=node", "--external:libsql", "--external:ssh2"];
  const command = ["esbuild", "host/main.ts", ...options, `--outfile=${program}`, "--log-level=warning"];
  execFileSync("npx", command, { cwd: project });
  const started: ChildProcess[] = [];
  return {
    start: async (given, env) => {
      const child = spawn(process.execPath, [program, ...given], { env, stdio: ["ignore", "pipe", "pipe"] });
      started.push(child);
      const lines = [child.stdout, child.stderr].map((stream) => once(createInterface(stream), "line"));
      const [line] = await Promise.race(lines);
      return { line, child };
    },
    end: () => {
      for (const child of started) child.kill();
      rmSync(program, { force: true });
    },
  };
}
