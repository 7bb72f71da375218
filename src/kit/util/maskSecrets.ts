// Removes passwords, tokens and keys from log messages, crash reports and error messages: all values that the app
// currently uses, and every field with the name of a secret. Needed because services may quote a rejected key in their
// reply.

import { bytesToHex, utf8ToBytes } from "@noble/hashes/utils.js";

const secretName =
  /token|passw|passphrase|secret|credential|authorization|cookie|(api|access|private|veldo)[-_]?key/i;
const mask = "***";
/** Shorter secrets are not masked, because they also occur in ordinary words. */
const MIN_LENGTH = 6;

const inUse = new Set<string>();
let pattern: RegExp | undefined;

/** Registers a value that `maskSecrets` removes from now on. */
export function rememberSecret(value: unknown): void {
  if (typeof value !== "string" || value.length < MIN_LENGTH || inUse.has(value)) return;
  inUse.add(value);
  pattern = undefined;
}

/** Registers the secret fields of a record. Call this before using credentials that the user has just entered. */
export function rememberSecretsOf(record: object): void {
  for (const [name, value] of Object.entries(record)) if (secretName.test(name)) rememberSecret(value);
}

/** A replacer for `JSON.stringify` that masks the values of secret fields. */
export function maskMember(name: string, value: unknown): unknown {
  return value && secretName.test(name) ? mask : value;
}

/**
 * Masks registered secrets and secret fields in a text, and removes credentials and queries from URLs. Call this before
 * shortening a text, because a truncated secret is not recognised.
 */
export function maskSecrets(text: string): string {
  // Longest first, because one secret can start with another.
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

/** Backslashes that escape a character in JSON; nested JSON has several of them, and URLs encode them. */
const backslash = "(?:\\\\|%(?:25)*5c)";

/** Matches the value in plain text and as it is escaped in URLs, forms, JSON and HTML. */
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
