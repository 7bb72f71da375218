import { fileURLToPath } from "node:url";
import { defineConfig } from "vitest/config";

const at = (path: string) => fileURLToPath(new URL(path, import.meta.url));
const resolve = { alias: { "@engine": at("./engine"), "@": at("./src") } };

export default defineConfig({
  test: {
    projects: [
      { resolve, test: { name: "app", include: ["src/**/*.test.ts"], setupFiles: ["test/withHost.ts"] } },
      { resolve, test: { name: "host", include: ["{host,scripts,server}/**/*.test.ts"] } },
      { resolve, test: { name: "browser", include: ["test/browser/**/*.test.ts"], testTimeout: 60_000 } },
      {
        resolve,
        test: { name: "engine", include: ["engine/**/*.test.ts"], exclude: ["**/*.browser.test.ts"] },
      },
    ],
  },
});
