// A drive's credential is cut in two: the server encrypts one part, the other stays on the device. Which character goes
// where depends on its place alone. Stored credentials rely on this rule.

import { Base64 } from "../util/base64";

export interface TokenParts {
  sent: string;
  kept: string;
}

/** Every byte has bits in two neighbouring Base64 characters, so neither part holds a whole one. */
const isSent = (place: number): boolean => place % 2 === 0;

export function splitToken(text: string): TokenParts {
  const parts = { sent: "", kept: "" };
  [...Base64.encode(text)].forEach((character, place) => {
    parts[isSent(place) ? "sent" : "kept"] += character;
  });
  return parts;
}

/** Throws when the parts do not belong together. */
export function joinToken({ sent, kept }: TokenParts): string {
  if (sent.length !== kept.length) throw new Error("Invalid Base64 character");
  return Base64.decode([...sent].map((character, place) => character + kept.charAt(place)).join(""));
}
