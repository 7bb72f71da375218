// Secure storage for tokens and passwords: the phone's keychain, which takes only plain names.

import { deleteItemAsync, getItemAsync, setItemAsync } from "expo-secure-store";

const plain = (name: string) =>
  name.replace(/[^A-Za-z0-9.-]/g, (character) => `_${character.charCodeAt(0).toString(16)}_`);

export const secureStore = {
  get: (name: string): Promise<string | null> => getItemAsync(plain(name)),
  set: (name: string, value: string): Promise<void> => setItemAsync(plain(name), value),
  remove: (name: string): Promise<void> => deleteItemAsync(plain(name)),
};
