// Request signing as in AWS Signature Version 4 and its relatives: the canonical request is signed with an HMAC key
// derived from the secret and the scope.

import { hmac } from "@noble/hashes/hmac.js";
import { sha256 } from "@noble/hashes/sha2.js";
import { bytesToHex, randomBytes, utf8ToBytes } from "@noble/hashes/utils.js";

export const sha256Hex = (text: string): string => bytesToHex(sha256(utf8ToBytes(text)));

/** Percent-encoding as in RFC 3986, which also encodes `!'()*`. */
export const percentEncode = (text: string): string =>
  encodeURIComponent(text).replace(/[!'()*]/g, (sign) => `%${sign.charCodeAt(0).toString(16).toUpperCase()}`);

const byName = <Value>(fields: Record<string, Value>) =>
  Object.entries(fields).sort(([a], [b]) => (a < b ? -1 : 1));

export function canonicalQuery(query: Record<string, string>, encode = percentEncode): string {
  return byName(query)
    .map((pair) => pair.map(encode).join("="))
    .join("&");
}

/** A timestamp such as 20250102T030405Z. The first eight characters are the date. */
export const compactTime = (time: Date): string => time.toISOString().replace(/[-:]|\.\d+/g, "");

export function randomUuid(): string {
  const digits = bytesToHex(randomBytes(16));
  return digits.replace(/(.{8})(.{4}).(.{3}).(.{3})(.{12})/, "$1-$2-4$3-8$4-$5");
}

export interface SignedRequest {
  method: string;
  /** The URL's path, already percent-encoded. */
  path: string;
  query?: Record<string, string>;
  /** The headers to sign, including `host`. */
  headers: Record<string, string>;
  payloadHash: string;
}

export interface Signer {
  algorithm: string;
  id: string;
  /** The secret key, with the service's prefix, such as "AWS4". */
  secret: string;
  /** The timestamp in the service's format. */
  time: string;
  /** The credential scope, starting with the date. */
  scope: readonly string[];
}

export function signatureOf(
  { method, path, query = {}, headers, payloadHash }: SignedRequest,
  signer: Signer,
) {
  const lowered = byName(
    Object.fromEntries(Object.entries(headers).map(([name, value]) => [name.toLowerCase(), value])),
  );
  const lines = lowered.map(([name, value]) => `${name}:${value.trim().replace(/\s+/g, " ")}\n`).join("");
  const signedHeaders = lowered.map(([name]) => name).join(";");
  const canonical = [method, path, canonicalQuery(query), lines, signedHeaders, payloadHash].join("\n");
  const toSign = [signer.algorithm, signer.time, signer.scope.join("/"), sha256Hex(canonical)].join("\n");
  const chain = [...signer.scope, toSign].reduce<Uint8Array>(
    (key, text) => hmac(sha256, key, utf8ToBytes(text)),
    utf8ToBytes(signer.secret),
  );
  return { signedHeaders, signature: bytesToHex(chain) };
}

/** The value of the `Authorization` header. */
export function authorizationOf(request: SignedRequest, signer: Signer): string {
  const { signedHeaders, signature } = signatureOf(request, signer);
  const credential = [signer.id, ...signer.scope].join("/");
  return `${signer.algorithm} Credential=${credential}, SignedHeaders=${signedHeaders}, Signature=${signature}`;
}

export function awsSigner(id: string, secret: string, time: string, region: string, service: string): Signer {
  return {
    algorithm: "AWS4-HMAC-SHA256",
    id,
    secret: `AWS4${secret}`,
    time,
    scope: [time.slice(0, 8), region, service, "aws4_request"],
  };
}
