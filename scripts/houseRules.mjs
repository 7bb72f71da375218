// Lint rules that Biome cannot express: which folder may import from which, and which JavaScript features Hermes, the
// phones' script engine, lacks.

import { posix } from "node:path";

/** A folder may import only from itself and from folders after it. */
const layers = "routes shell speech plugins reader components stores services locales kit device".split(" ");

const missingOnPhones =
  /\.toSorted\(|\.throwIfAborted\b|\bAbortSignal\.abort\b|\b(Object|Map)\.groupBy\b|\bArray\.fromAsync\b|\bUint8Array\.from(Base64|Hex)\b|\bIterator\.from\b|(?<!Object)\.(keys|values|entries|matchAll)\([^()]*\)\s*\.(map|filter|find|some|every|reduce|take|drop|flatMap|forEach|toArray)\(|\bIntl\.(?!Collator|NumberFormat|DateTimeFormat)\w+|new TextDecoder\((?!\)|"utf-8")|[(=,] ?\/[^/\n]+\/[dgimsy]*v[dgimsy]*[.,;)]/g;

/**
 * Returns a message for each violation in a file.
 * @param {string} file path relative to the project's root, with forward slashes
 * @param {string} source
 * @returns {string[]}
 */
export function findViolations(file, source) {
  if (/\.test\.tsx?$|^engine\/(test|bench|soak)\//.test(file)) return [];
  const found = [];
  for (const [, name] of source.matchAll(/(?:\bfrom |\bimport |\b(?:import|require)\()"([^"]+)"/g)) {
    const reason = whyNot(file, pathOf(name, file));
    if (reason) found.push(`imports "${name}": ${reason}`);
  }
  const isOnPhones =
    file.startsWith("src/") && (!file.startsWith("src/device/") || file.includes(".native."));
  if (!isOnPhones) return found;
  for (const [text] of source.matchAll(missingOnPhones)) found.push(`"${text}" does not run on a phone`);
  if (!/^src\/(components\/base|device)\//.test(file) && /<(Pressable|TouchableOpacity)\b/.test(source)) {
    found.push("styles a button of its own: take Button, ListRow or Touchable");
  }
  return found;
}

/** Converts an import to a path relative to the project's root; package names are returned as they are. */
function pathOf(name, file) {
  if (name.startsWith(".")) return posix.join(posix.dirname(file), name);
  return name.replace(/^@\//, "src/").replace(/^@engine\//, "engine/");
}

function whyNot(file, path) {
  const isText = (name) => name.startsWith("src/kit/text/");
  if (file.startsWith("engine/"))
    return path.startsWith("src/") && !isText(path) && "the engine uses only src/kit/text";
  if (isText(file)) return !isText(path) && "the engine uses this folder, which imports nothing else";
  if (/^(host|server|test)\//.test(path) || path.startsWith("node:")) return "the app does not run in Node";
  if (path.startsWith("engine/"))
    return path !== "engine/protocol" && "the app knows only the engine's protocol";
  if (path.startsWith("src/device/host/") && !file.startsWith("src/device/"))
    return "only the device layer knows the host";
  // Only a type: tables in every folder name texts of the interface.
  if (path === "src/locales/textKey") return false;
  const [own, other] = [file, path].map((name) => layers.indexOf(name.split("/")[1]));
  return (
    path.startsWith("src/") && other >= 0 && other < own && `${layers[other]} stands above ${layers[own]}`
  );
}
