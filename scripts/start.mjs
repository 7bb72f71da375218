// `npm start`: prepares the checkout, and starts the device host.

import { createRequire } from "node:module";
import { prepare } from "./prepare.mjs";

const [major, minor] = process.versions.node.split(".").map(Number);
if (major < 20 || (major === 20 && minor < 19)) {
  console.error(`Veldo Reader needs Node 20.19 or newer; this is ${process.versions.node}.`);
  process.exit(1);
}
// `--page` names another build of the app than the usual one.
const hasOtherPage = process.argv.some((word) => word.startsWith("--page"));
prepare(...(hasOtherPage ? ["engine", "font-table", "host"] : []));
createRequire(import.meta.url)("../build/host.js");
