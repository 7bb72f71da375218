// HTTP authentication (Basic and Digest) for OPDS catalogues. The password is sent only to the catalogue's own host.

import { md5 } from "@noble/hashes/legacy.js";
import { bytesToHex, randomBytes, utf8ToBytes } from "@noble/hashes/utils.js";
import { Base64 } from "../util/base64";
import { rememberSecretsOf } from "../util/maskSecrets";

export interface CatalogAuth {
  /** The catalogue's address as the user has saved it. */
  url: string;
  username: string;
  password: string;
}

interface ReplyHead {
  status: number;
  /** The final URL after redirects. */
  url: string;
  headers: Record<string, string>;
}

const Accept = "application/atom+xml, application/xml, text/html, text/xml, */*";

export const hasCredentials = (auth: CatalogAuth): boolean => !!(auth.username || auth.password);

/** Sends the request without credentials, and repeats it with them if the server replies 401. */
export async function withCatalogAuth<Reply extends ReplyHead>(
  url: string,
  auth: CatalogAuth,
  send: (url: string, headers: Record<string, string>) => Promise<Reply>,
): Promise<Reply> {
  rememberSecretsOf(auth);
  const reply = await send(url, { Accept });
  if (reply.status !== 401 || !hasCredentials(auth) || !isOwnHost(reply.url, auth.url)) return reply;
  const challenge = reply.headers["www-authenticate"] ?? "";
  const isDigest = !/^Basic\s/i.test(challenge) && /digest/i.test(challenge);
  const Authorization = isDigest
    ? buildDigestAuthHeader(reply.url, auth, challenge)
    : `Basic ${Base64.encode(`${auth.username}:${auth.password}`)}`;
  return send(reply.url, { Accept, Authorization });
}

/** Whether the request went to the saved address's origin, or to the same host over HTTPS. */
function isOwnHost(asking: string, saved: string): boolean {
  const [from, own] = [new URL(asking), new URL(saved)];
  return from.origin === own.origin || (from.protocol === "https:" && from.host === own.host);
}

function buildDigestAuthHeader(url: string, { username, password }: CatalogAuth, challenge: string): string {
  const given = parseDigestChallenge(challenge);
  const [realm, nonce, algorithm] = [
    given.get("realm") ?? "",
    given.get("nonce") ?? "",
    given.get("algorithm") || "MD5",
  ];
  const { pathname, search } = new URL(url);
  const uri = pathname + search;
  const offered = given.get("qop")?.match(/[^,\s]+/g);
  const qop = offered?.includes("auth") ? "auth" : offered?.[0];
  const [nc, cnonce] = ["00000001", bytesToHex(randomBytes(5))];

  const digest = (...parts: string[]) => bytesToHex(md5(utf8ToBytes(parts.join(":"))));
  const login = digest(username, realm, password);
  const secret = algorithm.toUpperCase() === "MD5-SESS" ? digest(login, nonce, cnonce) : login;
  const response = digest(secret, nonce, ...(qop ? [nc, cnonce, qop] : []), digest("GET", uri));

  const opaque = given.get("opaque");
  const fields = {
    username,
    realm,
    nonce,
    uri,
    response,
    ...(opaque && { opaque }),
    algorithm,
    ...(qop && { qop, nc, cnonce }),
  };
  const written = Object.entries(fields).map(([name, value]) =>
    name === "nc" ? `nc=${value}` : `${name}=${quoted(name, value)}`,
  );
  return `Digest ${written.join(", ")}`;
}

/**
 * A quoted header value. Header values are byte strings: the user name is encoded as UTF-8, and values from the
 * server's challenge are returned unchanged.
 */
function quoted(name: string, value: string): string {
  const bytes = name === "username" ? String.fromCharCode(...utf8ToBytes(value)) : value;
  return `"${bytes.replace(/["\\]/g, "\\$&")}"`;
}

function parseDigestChallenge(header: string): Map<string, string> {
  const pairs = [...header.matchAll(/([\w-]+)=(?:"([^"]*)"|([^,\s]*))/g)];
  return new Map(pairs.map(([, name = "", inQuotes, bare = ""]) => [name, inQuotes ?? bare]));
}
