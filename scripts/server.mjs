// `npm run server`: builds the account server if necessary, and starts it.

import { createRequire } from "node:module";
import "./nodeVersion.cjs";

// An old Node could not read this module, and would say only that.
import("./prepare.mjs").then(({ prepare }) => {
  prepare("server");
  createRequire(import.meta.url)("../build/server.js");
});
