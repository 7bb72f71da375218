// `npm run storage`: has a server's folder hold all featured backgrounds and fonts. A server brings each by itself when
// it is first asked for; this is for one that will be without a network.

import { createRequire } from "node:module";
import { installPackages } from "../prepare.mjs";

installPackages();
const { build } = await import("esbuild");
await build({
  entryPoints: ["scripts/storage/fill.ts"],
  outfile: "build/storage.js",
  bundle: true,
  platform: "node",
  packages: "external",
});
createRequire(import.meta.url)("../../build/storage.js");
