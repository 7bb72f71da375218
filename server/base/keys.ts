// Encryption and digests. The server's key lies in a file beside the database and seals one key for each account, so
// that what was sealed for one account opens for no other, and for nobody once the account is gone.

import { createCipheriv, createDecipheriv, createHmac, hkdfSync, randomBytes } from "node:crypto";
import { readFileSync, renameSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { whenFreeSync } from "../../host/whenFree";
import { isMissingFile } from "./settings";

const KEY_SIZE = 32;
const NONCE_SIZE = 12;
const TAG_SIZE = 16;
const PIECE_SIZE = 1 << 20;

export class Key {
  constructor(private readonly bytes: Buffer) {}

  /** Data encrypted for one `purpose` cannot be decrypted for another. */
  seal(content: Buffer | string, purpose: string): Buffer {
    const nonce = randomBytes(NONCE_SIZE);
    const cipher = createCipheriv("aes-256-gcm", this.bytes, nonce).setAAD(Buffer.from(purpose));
    const plain = typeof content === "string" ? Buffer.from(content) : content;
    const sealed = Buffer.allocUnsafe(NONCE_SIZE + plain.length + TAG_SIZE);
    nonce.copy(sealed);
    // In pieces: a large text would lie in memory once more.
    for (let at = 0; at < plain.length; at += PIECE_SIZE)
      cipher.update(plain.subarray(at, at + PIECE_SIZE)).copy(sealed, NONCE_SIZE + at);
    cipher.final();
    cipher.getAuthTag().copy(sealed, NONCE_SIZE + plain.length);
    return sealed;
  }

  /** Throws for data that were not encrypted with this key. */
  open(sealed: Uint8Array, purpose: string): Buffer {
    const nonce = sealed.subarray(0, NONCE_SIZE);
    const cipher = createDecipheriv("aes-256-gcm", this.bytes, nonce, { authTagLength: TAG_SIZE });
    cipher.setAAD(Buffer.from(purpose)).setAuthTag(sealed.subarray(-TAG_SIZE));
    return Buffer.concat([cipher.update(sealed.subarray(NONCE_SIZE, -TAG_SIZE)), cipher.final()]);
  }
}

export class ServerKey {
  private readonly sealing: Key;
  private readonly digesting: Buffer;

  /** Makes the key at the first start. Later a new one would silently lock everybody out of their data. */
  constructor(folder: string, isFirstStart: boolean) {
    const secret = readSecret(join(folder, "server.key"), isFirstStart);
    const derive = (use: string) => Buffer.from(hkdfSync("sha256", secret, "", use, KEY_SIZE));
    this.sealing = new Key(derive("sealing"));
    this.digesting = derive("digests");
  }

  /** Keyed, so that even a code of six digits cannot be found from a copy of the database. */
  digest(...texts: string[]): string {
    return createHmac("sha256", this.digesting).update(JSON.stringify(texts)).digest("base64url");
  }

  newAccountKey(account: string): string {
    return this.sealing.seal(randomBytes(KEY_SIZE), account).toString("base64url");
  }

  openAccountKey(sealed: string, account: string): Key {
    return new Key(this.sealing.open(Buffer.from(sealed, "base64url"), account));
  }
}

export const randomToken = (): string => randomBytes(32).toString("base64url");

function readSecret(path: string, mayMake: boolean): Buffer {
  try {
    const secret = Buffer.from(readFileSync(path, "utf8").trim(), "hex");
    if (secret.length === KEY_SIZE) return secret;
  } catch (error) {
    if (!isMissingFile(error)) throw error;
  }
  if (!mayMake) throw new Error(`${path} is missing or damaged. Put it back from a copy of the folder.`);
  const secret = randomBytes(KEY_SIZE);
  writeFileSync(`${path}.new`, `${secret.toString("hex")}\n`, { mode: 0o600, flush: true });
  whenFreeSync(() => renameSync(`${path}.new`, path));
  return secret;
}
