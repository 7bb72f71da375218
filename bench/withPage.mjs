// Opens a built page on a device host, and cleans up afterwards.

import { spawn } from "node:child_process";
import { once } from "node:events";
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { createInterface } from "node:readline";
import { chromium } from "playwright-core";
import { findChromium } from "../scripts/findChromium.mjs";

/**
 * @template Result
 * @param {string} pageFolder
 * @param {(page: import("playwright-core").Page, address: string, hostPid: number) => Promise<Result>} measure
 * @param {string} [dataFolder] stays as it is left; without one, the host has an empty folder
 * @returns {Promise<Result>}
 */
export async function withPage(pageFolder, measure, dataFolder) {
  const data = dataFolder ?? mkdtempSync(join(tmpdir(), "veldo-bench-"));
  const options = ["--page", pageFolder, "--data", data, "--port", "0", "--no-open"];
  const host = spawn(process.execPath, ["build/host.js", ...options]);
  const ended = once(host, "exit");
  host.stderr.pipe(process.stderr);
  const browser = await chromium.launch({ executablePath: findChromium() });
  try {
    const { value: line } = await createInterface(host.stdout)[Symbol.asyncIterator]().next();
    if (!line) throw new Error("The host did not start");
    const page = await browser.newPage({ viewport: { width: 400, height: 800 } });
    page.on("console", (message) => message.type() === "error" && console.error(message.text()));
    page.on("pageerror", (error) => console.error(error));
    return await measure(page, line.split(" ").at(-1), host.pid);
  } finally {
    await browser.close();
    host.kill();
    await ended;
    if (!dataFolder) rmSync(data, { recursive: true });
  }
}
