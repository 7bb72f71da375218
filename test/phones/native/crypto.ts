// The native half of expo-crypto.

import { randomUUID, webcrypto } from "node:crypto";

export { randomUUID };
export const getRandomValues = (array: Uint8Array): Uint8Array => webcrypto.getRandomValues(array);
