// Codes that show who owns an e-mail address: six digits, good for ten minutes and for one use.

import { randomInt } from "node:crypto";
import { Refusal } from "../base/api";
import { checkLimit, countToLimit } from "../base/limits";
import type { Parts } from "../base/parts";

const MINUTES = 10;

/** Without a mail service the code is printed for the operator. Returns how it was delivered. */
export async function sendCode(parts: Parts, email: string, peer: string): Promise<"mail" | "terminal"> {
  const { db, key, mailer, now, print } = parts;
  const code = String(randomInt(1_000_000)).padStart(6, "0");
  db.inOne(() => {
    checkLimit(parts, "wrongCodes", email);
    countToLimit(parts, "codesForPeer", peer);
    countToLimit(parts, "codesToAddress", email);
    db.run("DELETE FROM email_codes WHERE expires <= ?", now());
    const row = [key.digest(email), key.digest(email, code), now() + MINUTES * 60];
    db.run("INSERT OR REPLACE INTO email_codes VALUES (?, ?, ?)", ...row);
  });
  if (!mailer) {
    print(`Verification code for ${email}: ${code}`);
    return "terminal";
  }
  const text = `Your Veldo Reader verification code is ${code}. It is good for ${MINUTES} minutes.\n\nIf you did not ask for it, do nothing.`;
  await mailer({ to: email, subject: `${code} is your Veldo Reader code`, text });
  return "mail";
}

/** Throws for a wrong code. The returned function marks the right one as used. */
export function checkCode(parts: Parts, email: string, code: string): () => void {
  const { db, key, now } = parts;
  const wrong = new Refusal(400, "The code is wrong or has expired.");
  checkLimit(parts, "wrongCodes", email);
  const sql = "SELECT code_digest FROM email_codes WHERE address_digest = ? AND expires > ?";
  const sent = db.get<{ code_digest: string }>(sql, key.digest(email), now());
  if (!sent) throw wrong;
  if (sent.code_digest !== key.digest(email, code)) {
    countToLimit(parts, "wrongCodes", email);
    throw wrong;
  }
  return () => {
    if (db.run("DELETE FROM email_codes WHERE code_digest = ?", sent.code_digest) === 0) throw wrong;
  };
}
