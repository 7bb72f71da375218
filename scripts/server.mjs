// `npm run server`: builds the account server if necessary, and starts it.

import { createRequire } from "node:module";
import { prepare } from "./prepare.mjs";

prepare("server");
createRequire(import.meta.url)("../build/server.js");
