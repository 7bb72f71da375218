// Measures modules of the app where they run: in a browser's page, on a device host.

import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { build } from "esbuild";
import { withPage } from "./withPage.mjs";

/**
 * Runs the list `steps` that a module exports. Each step has a page of its own and finds what those before it have
 * stored, as the app does after a restart. A step answers rows, or nothing.
 * @param {string} path of the module, from the project's folder
 * @param {string} [dataFolder] as for `withPage`
 * @returns {Promise<{ name: string, figure: string }[]>}
 */
export function measureInPage(path, dataFolder) {
  const measure = async (page) => {
    const rows = [];
    const count = await page.evaluate("bench.steps.length");
    for (let step = 0; step < count; step++) {
      await page.reload();
      rows.push(...((await page.evaluate(`bench.steps[${step}]()`)) ?? []));
    }
    return rows;
  };
  return withModule(path, measure, dataFolder);
}

/** Gives `measure` a page in which the module's exports are the global `bench`, and the id of the host's process. */
export async function withModule(path, measure, dataFolder) {
  const folder = mkdtempSync(join(tmpdir(), "veldo-bench-page-"));
  const script = await bundle(path);
  writeFileSync(
    join(folder, "index.html"),
    `<html><head></head><link rel="icon" href="data:," /><script>${script}</script></html>`,
  );
  const open = async (page, address, hostPid) => {
    await page.goto(address);
    return measure(page, hostPid);
  };
  return withPage(folder, open, dataFolder).finally(() => rmSync(folder, { recursive: true }));
}

/** The module for a browser, with everything that it imports. */
async function bundle(path) {
  const built = await build({
    entryPoints: [path],
    bundle: true,
    write: false,
    minify: true,
    globalName: "bench",
    alias: { "react-native": "react-native-web" },
    mainFields: ["browser", "module", "main"],
    resolveExtensions: [".web.tsx", ".web.ts", ".web.js", ".tsx", ".ts", ".js", ".json"],
    loader: { ".js": "jsx" },
    external: ["node:*"],
    define: {
      "process.env.NODE_ENV": '"production"',
      "process.env.EXPO_OS": '"web"',
      "process.env": "{}",
      __DEV__: "false",
    },
  });
  return built.outputFiles[0].text.replaceAll("</script", "<\\/script");
}
