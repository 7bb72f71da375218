// The constants and small rules of the KOReader progress-sync protocol.

import { Refusal } from "../util/refusal";

export const koreaderDeviceName = "Veldo Reader";
export const koreaderMediaType = "application/vnd.koreader.v1+json";

export function koreaderAuthHeaders(account: { username: string; passwordHash: string }) {
  return {
    Accept: koreaderMediaType,
    "Content-Type": "application/json",
    "x-auth-user": account.username,
    "x-auth-key": account.passwordHash,
  };
}

export class KOReaderRequestError extends Refusal {
  override name = "KOReaderRequestError";

  constructor(
    message: string,
    /** The HTTP status. */
    status: number,
    /** The server's own error code, when its reply has one. */
    readonly code?: number,
    /** The reply, parsed where it is JSON. */
    readonly body?: unknown,
  ) {
    super(message, status);
  }
}

export function normalizeKOReaderUrl(address: string): string {
  const trimmed = address.trim();
  if (!trimmed) return "";
  return (/^https?:\/\//i.test(trimmed) ? trimmed : `https://${trimmed}`).replace(/\/+$/, "");
}

/** A fraction from 0 to 1. Servers also send percentages: what lies above 1 is taken for one. */
export function normalizeKOReaderPercentage(value: number | string | null | undefined): number {
  const number = typeof value === "number" ? value : Number.parseFloat(value || "0");
  if (!Number.isFinite(number)) return 0;
  const fraction = number > 1 && number <= 100 ? number / 100 : number;
  return Math.min(Math.max(fraction, 0), 1);
}
