// The style sheets that the app lays over a book, created by the app's own code from given settings.

import { fileURLToPath } from "node:url";
import { build } from "esbuild";

/** The device's storage is neither available nor needed here. */
const withoutStore = {
  name: "without-store",
  setup: (bundler) =>
    bundler.onLoad({ filter: /configService\.ts$/ }, () => ({
      contents: "export const ConfigService = {};",
    })),
};

const { outputFiles } = await build({
  entryPoints: [fileURLToPath(new URL("../../src/reader/bridge/styleHelper.ts", import.meta.url))],
  bundle: true,
  write: false,
  format: "esm",
  plugins: [withoutStore],
});
const { getMarginCss, getReaderCss } = await import(
  `data:text/javascript,${encodeURIComponent(outputFiles[0].text)}`
);

/** By the layout of the book. */
export function appSheets(settings) {
  const store = { getReaderConfig: (key) => settings[key], getAllListConfig: () => [] };
  return { reflowable: getReaderCss(store, ""), "pre-paginated": getMarginCss(store) };
}
