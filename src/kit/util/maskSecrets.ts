// Takes passwords, tokens and keys out of what is written to a log or sent as a report.

const secretName =
  /token|passw|passphrase|secret|credential|authorization|cookie|(api|access|private|veldo)[-_]?key/i;
const mask = "***";

/** For `JSON.stringify`: keeps the fields and blanks the secret ones. */
export function maskMember(name: string, value: unknown): unknown {
  return value && secretName.test(name) ? mask : value;
}

/** Addresses lose their sign-ins and queries, and JSON inside a text loses what `maskMember` takes. */
export function maskSecrets(text: string): string {
  return text
    .replace(/\b(\w+:\/\/)[^\s/@"']+@/g, "$1")
    .replace(/\b(\w+:\/\/[^\s?#"')]*)\?[^\s"')]*/g, `$1?${mask}`)
    .replace(/\b(Bearer|Basic) [\w.~+/=-]+/g, `$1 ${mask}`)
    .replace(/"([^"\\]+)"(\s*:\s*)"(?:[^"\\]|\\.)*"/g, (pair, name: string, colon: string) =>
      secretName.test(name) ? `"${name}"${colon}"${mask}"` : pair,
    );
}
