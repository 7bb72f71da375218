// MEGA's channel for commands, and the sign-in, which turns a password into a session and the account's master key.

import { ciphers } from "@/device/storage/ciphers";
import { dig, textAt } from "../../util/dig";
import { DriveError, type DriveSetup, type DriveTrouble, fieldOf } from "../driveClient";
import { statusError } from "../driveHttp";
import { base64UrlDecode, base64UrlEncode, utf8Bytes } from "./megaBytes";
import { type MegaSession, megaErrorText, megaIterations, megaSessions } from "./megaConstants";
import { decryptKey, rsaCrtDecrypt } from "./megaCrypto";

const API = "https://g.api.mega.co.nz/cs";

/**
 * Also raised by `send` itself for a server that calls itself too busy, so both cases share one
 * retry path.
 */
const BUSY = -3;
const TOO_MANY = -4;
export const NOT_FOUND = -9;
const SESSION_ENDED = -15;

type Command = { a: string } & Record<string, unknown>;

/**
 * Keeps the number besides the trouble, because codes with one trouble need different handling:
 * -15 and -16 are both "refused", but only -15 makes `api` sign in again.
 */
export class MegaError extends DriveError {
  constructor(
    readonly code: number,
    command: Command,
  ) {
    super(troubleOf(code, command.a), megaErrorText(code));
  }
}

export const hasCode = (error: unknown, code: number) => error instanceof MegaError && error.code === code;

function troubleOf(code: number, command: string): DriveTrouble {
  // The sign-in commands "us0" and "us" get this code for a wrong account or password; for other
  // commands an object is missing.
  if (code === NOT_FOUND) return command.startsWith("us") ? "refused" : "missing";
  // For downloads this is the transfer quota.
  if (code === -17) return command === "g" ? "other" : "full";
  if (code === TOO_MANY) return "busy";
  return [SESSION_ENDED, -16, -26].includes(code) ? "refused" : "other";
}

export class MegaChannel {
  /**
   * Counts requests from a random start. `send` raises it before each attempt, so a retry goes out
   * under a new id.
   */
  private counterId = Math.floor(Math.random() * 1e9);
  private readonly user: string;
  private readonly sessionKey: string;

  constructor(private readonly setup: DriveSetup) {
    this.user = fieldOf(setup.record, "email").toLowerCase();
    // Includes the password, so a record with a changed password never picks up the session of the
    // old one.
    this.sessionKey = `${this.user}\n${fieldOf(setup.record, "password")}`;
  }

  /** Sends a command in the user's session. If that has expired, signs in again once. */
  async api(command: Command, mayRenew = true): Promise<unknown> {
    const session = await this.login();
    try {
      return await this.send(command, session.sessionId);
    } catch (error) {
      if (!hasCode(error, SESSION_ENDED)) throw error;
      // A parallel command may have renewed the session already. Deleting without this comparison
      // would throw away the new one.
      if (megaSessions.get(this.sessionKey) === session) megaSessions.delete(this.sessionKey);
      if (!mayRenew) throw error;
      return this.api(command, false);
    }
  }

  async login(): Promise<MegaSession> {
    const session = megaSessions.get(this.sessionKey) ?? (await this.signIn());
    megaSessions.set(this.sessionKey, session);
    return session;
  }

  /** Tries again after 2, 4, 8 and 16 seconds. */
  async persist<Result>(work: () => Promise<Result>, mayPass: (error: unknown) => boolean): Promise<Result> {
    // Ends only by returning or throwing. The fifth failure is thrown at once, after waits of 2 +
    // 4 + 8 + 16 = 30 seconds at a pace of 1.
    for (let retry = 1; ; retry++) {
      try {
        return await work();
      } catch (error) {
        if (retry > 4 || !mayPass(error)) throw error;
        await new Promise((resolve) => setTimeout(resolve, 1_000 * 2 ** retry * (this.setup.pace ?? 1)));
      }
    }
  }

  /**
   * Takes two requests without a session: "us0" tells how to derive the keys, then "us" takes the
   * hash. Its reply is unwrapped in steps: the password's key opens the master key, that opens the
   * private key, and that opens the session id.
   */
  private async signIn(): Promise<MegaSession> {
    const { user, setup } = this;
    if (!user || setup.record.password === undefined) {
      throw new DriveError("refused", "MEGA email or password is missing");
    }
    const account = await this.send({ a: "us0", user });
    // A Map does not convert its keys, so the version must arrive as a number: "2" as text would
    // find nothing.
    const derive = derivations.get(dig(account, "v"));
    if (!derive) throw new DriveError("other", "Account version not supported");
    const password = utf8Bytes(fieldOf(setup.record, "password"));
    const { key, hash } = await derive({ password, user, salt: textAt(account, "s") });
    // An empty code becomes undefined, which JSON.stringify leaves out of the command.
    const mfa = fieldOf(setup.record, "secondFactorCode") || undefined;
    const reply = await this.send({ a: "us", user, uh: base64UrlEncode(hash), mfa });
    const masterKey = decryptKey(textAt(reply, "k"), key);
    // Checks the size only. Decryption without padding cannot notice a wrong key.
    if (masterKey.length !== 16) throw new DriveError("refused", "invalid credentials");
    const privateKey = decryptKey(textAt(reply, "privk"), masterKey);
    const id = rsaCrtDecrypt(base64UrlDecode(textAt(reply, "csid")), privateKey);
    return { sessionId: base64UrlEncode(id.subarray(0, 43)), masterKey };
  }

  /**
   * Resolves to the bare result of one command. Only the two busy codes are retried here; an ended
   * session passes through to `api`.
   */
  private send(command: Command, sessionId = ""): Promise<unknown> {
    const attempt = async () => {
      this.counterId += 1;
      const reply = await this.setup.http.send({
        method: "POST",
        url: `${API}?id=${this.counterId}${sessionId && `&sid=${encodeURIComponent(sessionId)}`}`,
        headers: { "Content-Type": "application/json" },
        body: JSON.stringify([command]),
        accept: "any",
      });
      // Comes before the check of the status, which would report this reply by its number alone.
      if ("x-hashcash" in reply.headers) {
        throw new DriveError("other", "MEGA requires a proof-of-work challenge, try again later");
      }
      if (reply.statusText === "Server Too Busy") throw new MegaError(BUSY, command);
      if (reply.status !== 200) {
        throw new DriveError(
          statusError(reply.status).trouble,
          `MEGA server returned error: ${reply.status}`,
        );
      }
      // Answers come as a list or as a bare error number; both [-3] and -3 end up as -3 here.
      const [result] = [reply.json()].flat();
      // Null, an empty string and an empty list are failures, but 0 is a valid result.
      if ((result ?? "") === "") throw new DriveError("other", "Empty response");
      if (typeof result === "number" && result < 0) throw new MegaError(result, command);
      return result;
    };
    return this.persist(attempt, (error) => hasCode(error, BUSY) || hasCode(error, TOO_MANY));
  }
}

interface Secrets {
  password: Uint8Array;
  user: string;
  salt: string;
}

/** The key that decrypts the master key, and the hash that proves the password to the service. */
interface Derived {
  key: Uint8Array;
  hash: Uint8Array;
}

/** By the account's version. */
const derivations = new Map<unknown, (secrets: Secrets) => Promise<Derived>>([
  [1, deriveByAes],
  [2, deriveByPbkdf2],
]);

const FIRST_STATE = Uint8Array.of(147, 196, 103, 227, 125, 176, 199, 164, 209, 190, 63, 129, 1, 82, 203, 86);

async function deriveByAes({ password, user }: Secrets): Promise<Derived> {
  // Cuts the password into blocks of 16 bytes and fills the last with zeros: 20 bytes give two
  // blocks, the second with 4 bytes and 12 zeros.
  const blocks = Array.from({ length: Math.ceil(password.length / 16) }, (_, block) =>
    Uint8Array.from({ length: 16 }, (_, at) => password[block * 16 + at] ?? 0),
  );
  const key = await ciphers.repeatAes(FIRST_STATE, blocks, 65_536);
  const folded = new Uint8Array(16);
  // XORs the email into 16 bytes, byte 16 onto byte 0 again. Its case matters, hence the lower
  // case in the constructor.
  for (const [at, byte] of utf8Bytes(user).entries()) folded[at % 16] = (folded[at % 16] ?? 0) ^ byte;
  const words = await ciphers.repeatAes(folded, [key], 16_384);
  return { key, hash: Uint8Array.of(...words.subarray(0, 4), ...words.subarray(8, 12)) };
}

async function deriveByPbkdf2({ password, salt }: Secrets): Promise<Derived> {
  // One run yields both halves: bytes 0 to 15 are the key, 16 to 31 the hash.
  const derived = await ciphers.pbkdf2Sha512(password, base64UrlDecode(salt), megaIterations, 32);
  return { key: derived.slice(0, 16), hash: derived.slice(16) };
}
