// `npm run storage`: downloads all featured backgrounds and fonts into a server's folder. Servers normally download
// each file when it is first requested; this is for servers without internet access.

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
