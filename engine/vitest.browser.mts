/*
 * Runs the engine's `*.browser.ts` tests with long time limits and one retry, resolving both
 * import aliases from this file's folder, not the working directory.
 */
import { fileURLToPath } from "node:url";
import { defineConfig } from "vitest/config";

const at = (path: string) => fileURLToPath(new URL(path, import.meta.url));

export default defineConfig({
  resolve: { alias: { "@engine": at("."), "@": at("../src") } },
  test: {
    globalSetup: "engine/test/buildOnce.ts",
    include: ["engine/test/*.browser.ts"],
    testTimeout: 180_000,
    hookTimeout: 60_000,
    expect: { poll: { timeout: 20_000 } },
    retry: 1,
    maxWorkers: 4,
  },
});
