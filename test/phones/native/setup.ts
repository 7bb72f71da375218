// The environment of a phone: files, databases and secrets, and a JavaScript engine without the features that Hermes
// lacks.

import initSqlJs from "sql.js/dist/sql-wasm-inline.js";
import { expoModules } from "./expoModules";
import { sqliteModule } from "./sqlite";

/** Features that Hermes does not have. */
const missing: [object, string[]][] = [
  [globalThis, ["document", "crypto", "WebAssembly", "Worker", "EventSource", "DOMParser", "Buffer"]],
  [Array.prototype, ["toSorted"]],
  [AbortSignal.prototype, ["throwIfAborted"]],
  [Intl, ["Segmenter", "PluralRules", "RelativeTimeFormat", "ListFormat", "DisplayNames", "Locale"]],
];

class TextDecoderOfHermes extends TextDecoder {
  constructor(label = "utf-8", options?: TextDecoderOptions) {
    if (!/^utf-?8$/i.test(label)) throw new RangeError(`Unknown encoding: ${label}`);
    super(label, options);
  }
}

export default async function setUp(): Promise<void> {
  Object.assign(globalThis.expo.modules, expoModules, { ExpoSQLite: sqliteModule(await initSqlJs()) });
  for (const [place, names] of missing) for (const name of names) Reflect.deleteProperty(place, name);
  globalThis.TextDecoder = TextDecoderOfHermes;
}
module.exports = setUp;
