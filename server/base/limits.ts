// How often something may happen. The counts are stored, so that ending the server gives nobody fresh tries.

import { Refusal } from "./api";
import type { Parts } from "./parts";

const HOUR = 3600;

const limits = {
  codesToAddress: { most: 20, seconds: HOUR },
  codesForPeer: { most: 200, seconds: HOUR },
  /** However many codes are asked for, ten guesses a day stand against a million. */
  wrongCodes: { most: 10, seconds: 24 * HOUR },
  providerLoginsForPeer: { most: 200, seconds: HOUR },
  kindleMails: { most: 100, seconds: 24 * HOUR },
  reports: { most: 100, seconds: 24 * HOUR },
};

type Limit = keyof typeof limits;

/** Throws a `Refusal` when `who` has reached the limit. */
export function checkLimit({ db, key, now }: Parts, limit: Limit, who: string): void {
  const sql = "SELECT count, expires FROM counts WHERE name = ? AND expires > ?";
  const found = db.get<{ count: number; expires: number }>(sql, key.digest(limit, who), now());
  if (!found || found.count < limits[limit].most) return;
  const values = { minutes: Math.ceil((found.expires - now()) / 60) };
  throw new Refusal(429, "Too many tries. Try again in {{minutes}} min.", { values });
}

/** Counts an attempt, or throws a `Refusal` at the limit. */
export function countToLimit(parts: Parts, limit: Limit, who: string): void {
  const { db, key, now } = parts;
  checkLimit(parts, limit, who);
  db.run("DELETE FROM counts WHERE expires <= ?", now());
  const sql = "INSERT INTO counts VALUES (?, 1, ?) ON CONFLICT DO UPDATE SET count = count + 1";
  db.run(sql, key.digest(limit, who), now() + limits[limit].seconds);
}
