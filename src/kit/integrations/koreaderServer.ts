// The requests of a KOReader sync server.

import { dig, textAt } from "../util/dig";
import { maskSecrets } from "../util/maskSecrets";
import {
  KOReaderRequestError,
  koreaderAuthHeaders,
  koreaderMediaType,
  normalizeKOReaderPercentage,
} from "./koreaderProtocol";
import { ServiceLink } from "./serviceLink";

export type KOReaderAccount = Record<"serverUrl" | "username" | "passwordHash", string>;

export interface KOReaderProgress {
  document: string;
  /** From 0 to 1. */
  percentage: number;
  /** A path into the book's text. */
  progress: string;
  device: string;
  device_id: string;
  /** In seconds. A server stores its own clock's in place of the one that is sent. */
  timestamp: number;
}

/**
 * Resolves when the server takes the login; a refusal rejects with `KOReaderRequestError`, which
 * callers tell apart from other errors.
 */
export const authUser = (account: KOReaderAccount) => koreaderFetch(account, "GET", "/users/auth");

/**
 * The headers passed here replace the default ones, so no login is sent for a name that is yet to
 * be registered. The hash goes out as the password, the same value that later requests carry in
 * `x-auth-key`.
 */
export function createUser(account: KOReaderAccount): Promise<unknown> {
  const user = { username: account.username, password: account.passwordHash };
  return koreaderFetch(account, "POST", "/users/create", user, { Accept: koreaderMediaType });
}

/** Nothing when the server has no position in this book. */
export async function getBookProgress(
  account: KOReaderAccount,
  document: string,
): Promise<KOReaderProgress | undefined> {
  const reply = await koreaderFetch(account, "GET", `/syncs/progress/${encodeURIComponent(document)}`);
  // A 204 arrives here as an empty object too, so both ways of saying "no position" end the same.
  if (!reply || Object.keys(reply).length === 0) return undefined;
  return {
    document,
    percentage: normalizeKOReaderPercentage(textAt(reply, "percentage")),
    progress: textAt(reply, "progress"),
    device: textAt(reply, "device"),
    device_id: textAt(reply, "device_id"),
    timestamp: Number(dig(reply, "timestamp")) || 0,
  };
}

export async function updateBookProgress(
  account: KOReaderAccount,
  progress: KOReaderProgress,
): Promise<void> {
  // The `device_id` sent along lets a later comparison recognise this device's own position.
  await koreaderFetch(account, "PUT", "/syncs/progress", progress);
}

/**
 * Any status that is not good becomes a `KOReaderRequestError`. A good GET or POST reply other
 * than a 204 must hold JSON, or the parse error rejects instead.
 */
async function koreaderFetch(
  account: KOReaderAccount,
  method: string,
  path: string,
  content?: object,
  headers: Record<string, string> = koreaderAuthHeaders(account),
): Promise<unknown> {
  const link = new ServiceLink("KOReader", account, account.serverUrl, headers);
  const reply = await link.call(method, path, content);
  // Some servers take a position without a word.
  if (reply.isGood) return reply.status === 204 || method === "PUT" ? {} : JSON.parse(reply.text);
  // An empty text becomes undefined, so the log can say that there was no body.
  const body = reply.body ?? (reply.text || undefined);
  const told = textAt(body, "message") || textAt(body, "error") || textAt(body, "msg") || textAt(body);
  const message = maskSecrets(told || reply.statusText || "Request failed");
  link.log(`HTTP ${reply.status} error: ${message}`, body ?? "(no body)");
  // A missing code gives NaN, which `||` turns into undefined; so does a code of 0.
  throw new KOReaderRequestError(message, reply.status, Number(dig(body, "code")) || undefined, body);
}
