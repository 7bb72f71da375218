// What whoever runs the server can set, in `settings.json` of its folder. Nothing has to be set.

import { readFileSync } from "node:fs";
import { join } from "node:path";
import * as v from "valibot";

const address = v.pipe(v.string(), v.url(), v.regex(/^https?:/));

const registration = v.strictObject({
  clientId: v.string(),
  clientSecret: v.optional(v.string(), ""),
  // In place of the provider's usual addresses.
  authorizationUrl: v.optional(address),
  tokenUrl: v.optional(address),
  identityUrl: v.optional(address),
});

const settings = v.strictObject({
  /** Only these addresses can make an account; without the list anybody can. */
  allowedEmails: v.optional(v.array(v.pipe(v.string(), v.toLowerCase()))),
  smtp: v.optional(v.strictObject({ url: v.pipe(v.string(), v.regex(/^smtps?:/)), from: v.string() })),
  languageModel: v.optional(v.strictObject({ url: address, model: v.string(), key: v.optional(v.string()) })),
  providers: v.optional(v.record(v.string(), registration), {}),
});

export type Settings = v.InferOutput<typeof settings>;
export type WrittenSettings = v.InferInput<typeof settings>;
export type Registration = v.InferOutput<typeof registration>;

/** Throws with the place of a mistake, and never with a value: they are passwords. */
export function readSettings(folder: string): Settings {
  const path = join(folder, "settings.json");
  let written: unknown = {};
  try {
    written = JSON.parse(readFileSync(path, "utf8"));
  } catch (error) {
    if (error instanceof SyntaxError) throw new Error(`${path} is not JSON.`);
    if (!isMissingFile(error)) throw error;
  }
  const read = v.safeParse(settings, written);
  if (read.success) return read.output;
  throw new Error(`${path}: "${v.getDotPath(read.issues[0]) ?? ""}" is missing, unknown or wrongly written.`);
}

export function isMissingFile(error: unknown): boolean {
  return error instanceof Error && "code" in error && error.code === "ENOENT";
}
