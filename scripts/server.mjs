// `npm run server`: builds the account server when that is needed, then hands over to it.

import { createRequire } from "node:module";
import { prepare } from "./prepare.mjs";

prepare("server");
createRequire(import.meta.url)("../build/server.js");
