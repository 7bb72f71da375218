// Accounts: signing in makes one, logins are added and removed, devices are listed, and all of it can be deleted.

import { randomUUID } from "node:crypto";
import * as v from "valibot";
import { Refusal, type Routes, textUpTo } from "../base/api";
import { isEmail } from "../base/mail";
import { providerKey, registrationOf } from "../base/oauth";
import type { Parts } from "../base/parts";
import { sendCode } from "./emailCodes";
import { type Identity, identify, loginProof } from "./identity";
import { isSignedIn, listDevices, openSession, renewSession, sessionOf } from "./sessions";

/**
 * This pair alone finds a login; the email stored beside it takes no part in any lookup here.
 */
type Login = Pick<Identity, "provider" | "subject">;

/**
 * Device facts are cut, not refused: a missing or null one becomes empty text, and a name of 130
 * characters keeps its first 100.
 */
const fact = v.pipe(
  v.nullish(v.string(), ""),
  v.transform((text) => text.slice(0, 100)),
);
/**
 * The uuid must not be empty, since openSession recognises a returning device by account and uuid.
 */
const signIn = v.object({
  ...loginProof.entries,
  device_uuid: v.pipe(textUpTo(200), v.nonEmpty()),
  device_name: fact,
  device_os: fact,
  os_version: fact,
  device_type: fact,
});
/**
 * Lowercasing matters because the result is used as a login's subject, and identify lowercases the
 * address in a proof too; otherwise one address could be two logins.
 */
const address = v.object({ email: v.pipe(v.string(), v.check(isEmail), v.toLowerCase()) });

export function accountRoutes(parts: Parts): Routes {
  const { db, key, settings, now } = parts;

  const ownerOf = ({ provider, subject }: Login) =>
    db.get<{ account: string }>(
      "SELECT account FROM logins WHERE provider = ? AND subject = ?",
      provider,
      subject,
    )?.account;

  const loginsOf = (account: string) =>
    db.all<Login & { email: string }>(
      "SELECT provider, subject, email FROM logins WHERE account = ? ORDER BY rowid",
      account,
    );

  // Without a list of allowed addresses this is false for everyone, so a closed login can't come
  // back. A provider's login is never invited, even if it names an allowed address.
  const isInvited = ({ provider, subject }: Login) =>
    provider === "email" && settings.allowedEmails?.includes(subject) === true;

  // Callers ask this only for logins that have no account yet, so a later list doesn't lock out
  // existing accounts.
  function checkMayRegister(login: Login): void {
    if (settings.allowedEmails && !isInvited(login)) {
      throw new Refusal(403, "This server only creates accounts for email addresses that it knows.");
    }
  }

  /** The logins of a deleted account stay closed, as its owner was told, unless the settings invite them again. */
  function addLogin(account: string, login: Identity): void {
    // The digest must take the same two values in the same order as in delete_account, or closed
    // logins would not be found.
    const isClosed = db.get(
      "SELECT 1 FROM closed_logins WHERE digest = ?",
      key.digest(login.provider, login.subject),
    );
    if (isClosed && !isInvited(login))
      throw new Refusal(403, "This login belonged to a deleted account and can't be used again.");
    db.run("INSERT INTO logins VALUES (?, ?, ?, ?)", login.provider, login.subject, login.email, account);
  }

  // Call this inside db.inOne: addLogin can still refuse after the account row has been written.
  function register(login: Identity): string {
    checkMayRegister(login);
    const account = randomUUID();
    const sql = "INSERT INTO accounts (id, sealed_key, created) VALUES (?, ?, ?)";
    // The account's id goes into the making of its key, and sessionOf passes the same id to open
    // it, so an id can't be changed later.
    db.run(sql, account, key.newAccountKey(account), now());
    addLogin(account, login);
    return account;
  }

  return {
    async "public/user/send_email_code"(call) {
      const { email } = await call.json(address);
      const login = { provider: "email", subject: email };
      // A signed-in device may ask for any address, because it may want to add it to its account.
      // Others get no code for an address that could not register anyway.
      if (!ownerOf(login) && !isSignedIn(parts, call)) checkMayRegister(login);
      return { delivery: await sendCode(parts, email, call.peer) };
    },

    "public/user/check_email_registration"() {
      throw new Refusal(403, "This server doesn't reveal who has an account.");
    },

    async "public/user/get_registration"(call) {
      const { provider } = await call.json(v.object({ provider: providerKey }));
      const { clientId, authorizationUrl } = registrationOf(settings, provider);
      return { client_id: clientId, authorization_endpoint: authorizationUrl };
    },

    "public/user/get_providers"() {
      const providers = Object.entries(settings.providers).filter(
        ([, registration]) => registration?.clientId,
      );
      return { providers: providers.map(([name]) => name) };
    },

    async "public/user/login_register"(call) {
      const wanted = await call.json(signIn);
      // Identifying may wait for a provider's reply, so it comes before the transaction, whose
      // function is synchronous.
      const login = await identify(parts, wanted, call.peer);
      const { account, isWaiting, tokens } = db.inOne(() => {
        // Two requests can both pass identify with one e-mail code. Spending first makes the
        // slower one fail before it opens a session.
        login.spend();
        const account = ownerOf(login) ?? register(login);
        return { account, ...openSession(parts, account, wanted) };
      });
      // Thrown only after the transaction has returned, so that the waiting device and its token
      // stay. With fifteen other devices the list shows sixteen, the waiting one included.
      if (!isWaiting) return tokens;
      const devices = listDevices(parts, account, true);
      throw new Refusal(20010, "This account has too many devices.", { data: { ...tokens, devices } });
    },

    async "public/user/refresh_token"(call) {
      const { refresh_token } = await call.json(v.object({ refresh_token: v.string() }));
      return renewSession(parts, refresh_token);
    },

    "member/user/logout"(call) {
      // findSession joins the devices table, so the access token stops counting once this row is
      // gone.
      db.run("DELETE FROM devices WHERE id = ?", sessionOf(parts, call).device);
    },

    "member/user/get_devices": (call) => ({
      devices: listDevices(parts, sessionOf(parts, call).account, false),
    }),

    async "member/user/remove_devices"(call) {
      // The last argument also admits a waiting device, so that it can make room. It stays waiting
      // until it signs in again.
      const { account } = sessionOf(parts, call, true);
      const { device_uuids } = await call.json(v.object({ device_uuids: v.array(v.string()) }));
      // Devices choose their own uuids and two accounts may hold the same one, hence the account
      // in the condition. Unknown uuids are passed over.
      const sql = "DELETE FROM devices WHERE account = ? AND uuid IN (SELECT value FROM json_each(?))";
      db.run(sql, account, JSON.stringify(device_uuids));
    },

    "member/user/get_logins": (call) =>
      loginsOf(sessionOf(parts, call).account).map(({ provider }) => provider),

    "member/user/get_logins_v2": (call) =>
      loginsOf(sessionOf(parts, call).account).map(({ provider, email }) => ({ provider, email })),

    async "member/user/add_login"(call) {
      const { account } = sessionOf(parts, call);
      const login = await identify(parts, await call.json(loginProof), call.peer);
      db.inOne(() => {
        login.spend();
        const owner = ownerOf(login);
        // Adding a login that the account already has succeeds without a change, though its code
        // is spent.
        if (owner === account) return;
        if (owner) throw new Refusal(409, "This login belongs to another account.");
        // One login for each provider: remove_login names just the provider and relies on this.
        if (loginsOf(account).some(({ provider }) => provider === login.provider)) {
          throw new Refusal(409, "This account already has a login of this kind.");
        }
        addLogin(account, login);
      });
    },

    async "member/user/remove_login"(call) {
      const { account } = sessionOf(parts, call);
      const { provider } = await call.json(v.object({ provider: v.string() }));
      // True when nothing would be left. A provider that the account doesn't use passes this check
      // and deletes nothing.
      if (loginsOf(account).every((login) => login.provider === provider)) {
        throw new Refusal(409, "Please keep at least one login option");
      }
      db.run("DELETE FROM logins WHERE account = ? AND provider = ?", account, provider);
    },

    async "member/user/delete_account"(call) {
      const { account } = sessionOf(parts, call);
      // An access token is not enough to delete an account; it also takes a fresh proof of one of
      // its logins.
      const login = await identify(parts, await call.json(loginProof), call.peer);
      db.inOne(() => {
        login.spend();
        if (ownerOf(login) !== account) throw new Refusal(403, "This login does not belong to this account.");
        // The logins are read before the account is deleted. A login that was closed, invited
        // again and deleted again already has its digest, hence OR IGNORE.
        for (const { provider, subject } of loginsOf(account)) {
          db.run("INSERT OR IGNORE INTO closed_logins VALUES (?)", key.digest(provider, subject));
        }
        db.run("DELETE FROM accounts WHERE id = ?", account);
      });
      db.forgetDeleted();
    },
  };
}
