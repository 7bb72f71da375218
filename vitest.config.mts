/*
 * Splits the tests into four projects by path, of which only the app's swaps React Native for its
 * web version and starts a device host through its setup file.
 */
import { fileURLToPath } from "node:url";
import { defineConfig } from "vitest/config";

/**
 * Resolves against this file's own URL, so the working directory does not matter.
 */
const at = (path: string) => fileURLToPath(new URL(path, import.meta.url));
const resolve = { alias: { "@engine": at("./engine"), "@": at("./src") } };

/** The app's modules as the browser gets them: Expo's and React Native's web versions. */
const web = {
  alias: { ...resolve.alias, "react-native": "react-native-web" },
  extensions: [".web.js", ".web.ts", ".web.tsx", ".mjs", ".js", ".ts", ".tsx", ".json"],
};

/** A busy machine is no fault of the code. */
const patience = { testTimeout: 180_000, hookTimeout: 60_000, expect: { poll: { timeout: 30_000 } } };

/**
 * Projects do not inherit these root options unless they extend them, so each one names its own
 * resolve and patience.
 */
export default defineConfig({
  test: {
    globalSetup: "test/temporaries.ts",
    projects: [
      {
        resolve: web,
        define: { __DEV__: "false" },
        test: {
          ...patience,
          name: "app",
          include: ["{src,test/soak}/**/*.test.ts"],
          setupFiles: ["test/withHost.ts"],
        },
      },
      { resolve, test: { ...patience, name: "host", include: ["{host,scripts,server}/**/*.test.ts"] } },
      { resolve, test: { ...patience, name: "browser", retry: 1, include: ["test/browser/**/*.test.ts"] } },
      {
        resolve,
        test: {
          ...patience,
          name: "engine",
          include: ["engine/**/*.test.ts"],
          exclude: ["**/*.browser.test.ts"],
        },
      },
    ],
  },
});
