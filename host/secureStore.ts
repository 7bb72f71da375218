// Tokens and passwords, apart from all other data: in a file of their own that only this user may read, encrypted
// with a key in a second such file. That keeps them out of searches and stray copies of the one file; who has the
// whole folder can read them.

import { createCipheriv, createDecipheriv, randomBytes } from "node:crypto";
import { existsSync, mkdirSync, readFileSync, renameSync } from "node:fs";
import { join } from "node:path";
import { replaceFile } from "./replaceFile";
import { whenFreeSync } from "./whenFree";

export class SecureStore {
  private readonly path: string;
  private readonly key: Buffer;
  private readonly values: Record<string, string> = Object.create(null);

  constructor(folder: string) {
    mkdirSync(folder, { recursive: true, mode: 0o700 });
    this.path = join(folder, "values");
    const keyPath = join(folder, "key");
    if (!existsSync(keyPath)) replaceFile(keyPath, randomBytes(32));
    this.key = readFileSync(keyPath);
    if (!existsSync(this.path)) return;
    try {
      Object.assign(this.values, JSON.parse(this.decrypt(readFileSync(this.path))));
    } catch {
      // The unreadable file is kept beside the new one. The user has to sign in again.
      whenFreeSync(() => renameSync(this.path, `${this.path}.damaged-${Date.now()}`));
    }
  }

  get(name: string): string | null {
    return this.values[name] ?? null;
  }

  set(name: string, value: string | null): void {
    const before = this.values[name];
    if (value === null) delete this.values[name];
    else this.values[name] = value;
    try {
      replaceFile(this.path, this.encrypt(JSON.stringify(this.values)));
    } catch (error) {
      if (before === undefined) delete this.values[name];
      else this.values[name] = before;
      throw error;
    }
  }

  private encrypt(text: string): Buffer {
    const start = randomBytes(12);
    const cipher = createCipheriv("aes-256-gcm", this.key, start);
    const body = Buffer.concat([cipher.update(text, "utf8"), cipher.final()]);
    return Buffer.concat([start, cipher.getAuthTag(), body]);
  }

  private decrypt(bytes: Buffer): string {
    const cipher = createDecipheriv("aes-256-gcm", this.key, bytes.subarray(0, 12));
    cipher.setAuthTag(bytes.subarray(12, 28));
    return cipher.update(bytes.subarray(28), undefined, "utf8") + cipher.final("utf8");
  }
}
