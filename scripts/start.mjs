// `npm start`: prepares the checkout, and starts the device host.

import { createRequire } from "node:module";
import "./nodeVersion.cjs";

// An old Node could not read this module, and would say only that.
import("./prepare.mjs").then(({ prepare }) => {
  // `--page` names another build of the app than the usual one.
  const hasOtherPage = process.argv.some((word) => word.startsWith("--page"));
  prepare(...(hasOtherPage ? ["engine", "font-table", "host"] : []));
  createRequire(import.meta.url)("../build/host.js");
});
