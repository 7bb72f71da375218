// Fake of expo-crypto's native module.

import { randomUUID, webcrypto } from "node:crypto";

export { randomUUID };
export const getRandomValues = (array: Uint8Array): Uint8Array => webcrypto.getRandomValues(array);
