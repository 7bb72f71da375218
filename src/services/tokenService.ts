// The account's tokens, the credentials of the drives, and the id by which this device is known. Nobody else changes
// them while the app runs, so what was read once is kept.

import { bytesToHex, randomBytes } from "@noble/hashes/utils.js";
import { secureStore } from "@/device/storage/secureStore";
import { rememberSecret } from "@/kit/util/maskSecrets";

const DEVICE_ID = "device_uuid";

/** Kept as the reading itself, so that one which ends late cannot bring back an older value. */
const known = new Map<string, Promise<string>>();
let deviceId: Promise<string> | null = null;

export const TokenService = {
  /** Empty when nothing is stored. Rejects when the store cannot be read. */
  getToken(key: string): Promise<string> {
    const reading = known.get(key) ?? secureStore.get(key).then((value) => value ?? "");
    known.set(key, reading);
    reading.then(rememberSecret, () => {
      if (known.get(key) === reading) known.delete(key);
    });
    return reading;
  },

  async setToken(key: string, value: string): Promise<void> {
    rememberSecret(value);
    await secureStore.set(key, value);
    known.set(key, Promise.resolve(value));
  },

  async deleteToken(key: string): Promise<void> {
    await secureStore.remove(key);
    known.set(key, Promise.resolve(""));
  },

  /** The id of this installation. */
  getFingerprint(): Promise<string> {
    const finding = deviceId ?? findDeviceId();
    deviceId = finding;
    finding.catch(() => {
      deviceId = null;
    });
    return finding;
  },

  /** Reads tokens before somebody waits for them. */
  prefetchTokens(keys: readonly string[]): void {
    for (const key of keys) TokenService.getToken(key).catch(() => {});
  },
};

async function findDeviceId(): Promise<string> {
  const stored = await TokenService.getToken(DEVICE_ID);
  if (stored) return stored;
  const made = bytesToHex(randomBytes(16));
  await TokenService.setToken(DEVICE_ID, made);
  return made;
}
