// Takes passwords, tokens and keys out of what is written to a log, sent as a report or told to the user: those that the
// app has in use, wherever they stand, and whatever has the name of a secret. A service may quote what it refuses.

import { bytesToHex, utf8ToBytes } from "@noble/hashes/utils.js";

const secretName =
  /token|passw|passphrase|secret|credential|authorization|cookie|(api|access|private|veldo)[-_]?key/i;
const mask = "***";
/** A few letters are a part of many words. */
const SHORTEST = 6;

const inUse = new Set<string>();
let pattern: RegExp | undefined;

/** From now on `maskSecrets` takes this value out. */
export function rememberSecret(value: unknown): void {
  if (typeof value !== "string" || value.length < SHORTEST || inUse.has(value)) return;
  inUse.add(value);
  pattern = undefined;
}

/** The same for the secret fields of what is about to be used, which the user may only just have typed. */
export function rememberSecretsOf(record: object): void {
  for (const [name, value] of Object.entries(record)) if (secretName.test(name)) rememberSecret(value);
}

/** For `JSON.stringify`: keeps the fields and blanks the secret ones. */
export function maskMember(name: string, value: unknown): unknown {
  return value && secretName.test(name) ? mask : value;
}

/** Addresses lose their sign-ins and queries, too. Comes before any cut: half a secret is not recognised. */
export function maskSecrets(text: string): string {
  // The longest first: it may begin with another.
  pattern ??= new RegExp(
    [...inUse]
      .sort((a, b) => b.length - a.length)
      .map(patternOf)
      .join("|") || "(?!)",
    "gi",
  );
  return text
    .replace(pattern, mask)
    .replace(/\b(\w+:\/\/)[^\s/@"']+@/g, "$1")
    .replace(/\b(\w+:\/\/[^\s?#"')]*)\?[^\s"')]*/g, `$1?${mask}`)
    .replace(/\b(Bearer|Basic)( |\+|%20)[\w.~+/=%-]+/g, `$1$2${mask}`)
    .replace(/"([^"\\]+)"(\s*:\s*)"(?:[^"\\]|\\.)*"/g, (pair, name: string, colon: string) =>
      secretName.test(name) ? `"${name}"${colon}"${mask}"` : pair,
    );
}

/** JSON puts them before other signs, and JSON within JSON more of them. */
const backslash = "(?:\\\\|%(?:25)*5c)";

/** The value as it is, and as addresses, forms, JSON and pages write it. */
function patternOf(value: string): string {
  const signs = value.match(/\\+|[^\\]/gu) ?? [];
  return signs
    .map((sign) => {
      if (/\w/.test(sign)) return sign;
      if (sign.startsWith("\\")) return `${backslash}+`;
      const plain = sign.replace(/[\^$.*+?()[\]{}|/]/, "\\$&");
      const encoded = bytesToHex(utf8ToBytes(sign)).replace(/../g, "%(?:25)*$&");
      const escaped = Array.from(
        { length: sign.length },
        (_, at) => `\\\\u${sign.charCodeAt(at).toString(16).padStart(4, "0")}`,
      ).join("");
      return `${backslash}*(?:${plain}|${encoded}|${escaped}|&#?\\w+;${sign === " " ? "|\\+" : ""})`;
    })
    .join("");
}
