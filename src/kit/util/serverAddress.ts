// Handles server addresses as users type them, often without `http://` or with a trailing slash.

import { DeviceError } from "@/device/deviceError";

const ownHost =
  /^(localhost|\[::1\]|(127|10)(\.\d+){3}|(192\.168|172\.(1[6-9]|2\d|3[01]))(\.\d+){2}|.+\.(local|lan)|[\w-]+)$/i;

/** Whether the server is on this device or in the local network. */
export function isLocalAddress(address = ""): boolean {
  return ownHost.test(/^https?:\/\/(\[[^\]]+\]|[^/:?#]+)/i.exec(address)?.[1] ?? "");
}

export const withoutTrailingSlash = (address: string): string => address.trim().replace(/\/+$/, "");

/**
 * Completes an address without a protocol: returns the URLs to try, most likely first. Plain HTTP is tried only for
 * local servers.
 */
export function possibleAddresses(typed: string): string[] {
  const address = withoutTrailingSlash(typed);
  if (!address || /^\w+:\/\//.test(address)) return [address];
  const secure = `https://${address}`;
  return isLocalAddress(secure) ? [secure, `http://${address}`] : [secure];
}

/** Sends a request to each possible URL until a server answers, be it with a refusal. */
export async function reachServer<Answer>(
  typed: string,
  ask: (address: string) => Promise<Answer>,
  isRefusal = (error: unknown) => !(error instanceof DeviceError),
): Promise<Answer> {
  const [first = "", ...others] = possibleAddresses(typed);
  let attempt = ask(first);
  for (const address of others) {
    attempt = attempt.catch((error) => {
      if (isRefusal(error)) throw error;
      return ask(address);
    });
  }
  return attempt;
}
