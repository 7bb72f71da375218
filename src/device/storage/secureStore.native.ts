// Secure storage for tokens and passwords: the phone's keychain, which takes only plain names.

import { AFTER_FIRST_UNLOCK, deleteItemAsync, getItemAsync, setItemAsync } from "expo-secure-store";

/** Reading aloud and syncing go on while the phone is locked. */
const options = { keychainAccessible: AFTER_FIRST_UNLOCK };

const plain = (name: string) =>
  name.replace(/[^A-Za-z0-9.-]/g, (character) => `_${character.charCodeAt(0).toString(16)}_`);

export const secureStore = {
  get: (name: string): Promise<string | null> => getItemAsync(plain(name)),
  set: (name: string, value: string): Promise<void> => setItemAsync(plain(name), value, options),
  remove: (name: string): Promise<void> => deleteItemAsync(plain(name)),
};
