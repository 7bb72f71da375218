import { fileURLToPath } from "node:url";
import { defineConfig } from "vitest/config";

const at = (path: string) => fileURLToPath(new URL(path, import.meta.url));
const resolve = { alias: { "@engine": at("./engine"), "@": at("./src") } };

/** The app's modules as the browser gets them: Expo's and React Native's web versions. */
const web = {
  alias: { ...resolve.alias, "react-native": "react-native-web" },
  extensions: [".web.js", ".web.ts", ".web.tsx", ".mjs", ".js", ".ts", ".tsx", ".json"],
};

export default defineConfig({
  test: {
    projects: [
      {
        resolve: web,
        define: { __DEV__: "false" },
        test: { name: "app", include: ["src/**/*.test.ts"], setupFiles: ["test/withHost.ts"] },
      },
      { resolve, test: { name: "host", include: ["{host,scripts,server}/**/*.test.ts"] } },
      { resolve, test: { name: "browser", include: ["test/browser/**/*.test.ts"], testTimeout: 60_000 } },
      {
        resolve,
        test: { name: "engine", include: ["engine/**/*.test.ts"], exclude: ["**/*.browser.test.ts"] },
      },
    ],
  },
});
