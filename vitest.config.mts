import { fileURLToPath } from "node:url";
import { defineConfig } from "vitest/config";

const at = (path: string) => fileURLToPath(new URL(path, import.meta.url));

export default defineConfig({
  resolve: { alias: { "@engine": at("./engine"), "@": at("./src") } },
  test: { include: ["{src,host,engine,scripts,server}/**/*.test.ts"], testTimeout: 30_000 },
});
