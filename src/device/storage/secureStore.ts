// Secure storage for tokens and passwords.

import { callHost } from "../host/host";

export const secureStore = {
  get: (name: string): Promise<string | null> => callHost("secure/get", { name }),
  set: (name: string, value: string): Promise<void> => callHost("secure/set", { name, value }),
  // Removing is a set with null as the value, so the host needs no request of its own for it.
  remove: (name: string): Promise<void> => callHost("secure/set", { name, value: null }),
};
