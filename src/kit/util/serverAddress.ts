// Server addresses as people type them: without `http://`, with a slash at the end, without the path of the service that
// is meant, or with more than it. A form that can ask the server finds it by `reachServer`; whoever only has the address
// takes `urlBelow`.

import { DeviceError } from "@/device/deviceError";

const ownNames = /^(localhost|[\w-]+|.+\.(local|localdomain|lan|home|home\.arpa|internal|fritz\.box))$/i;
/** The numbers from 100.64 on are those of private networks across the Internet, which encrypt what they carry. */
const ownNumbers =
  /^(\[::1\]|(127|10)(\.\d+){3}|(192\.168|172\.(1[6-9]|2\d|3[01])|100\.(6[4-9]|[7-9]\d|1[01]\d|12[0-7]))(\.\d+){2})$/;

/** Whether the server is on this device or in the local network. */
export function isLocalAddress(address = ""): boolean {
  const host = /^\s*(?:https?:\/\/)?(\[[^\]]+\]|[^/:?#\s]+)/i.exec(address)?.[1] ?? "";
  return ownNames.test(host) || ownNumbers.test(host);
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

/** What is often copied along: where a language model's server answers chats and lists its models. */
const modelServices = /\/(chat\/completions|models)$/;

/**
 * Where the service of this path lies below a typed address. What the address has of the path already is not repeated, so
 * that "localhost:8880", "localhost:8880/v1" and the whole address lead to the same place. `home` is added to an address
 * that has no path of its own.
 */
export function urlBelow(typed: string, path: string, home = ""): string {
  // A server in the own network hardly ever has a certificate.
  const address = possibleAddresses(typed).at(-1) ?? "";
  const [, origin = "", typedPath = "", query = ""] =
    /^(\w+:\/\/[^/?#]+)([^?#]*)(\?[^#]*)?/.exec(address) ?? [];
  const own = typedPath.replace(/\/+$/, "").replace(modelServices, "");
  const whole = own ? path : home + path;
  const ends = [...whole.matchAll(/(?!^)(?=\/)|$/g)].map(({ index }) => index);
  const known = ends.findLast((end) => own.endsWith(whole.slice(0, end))) ?? 0;
  return origin + own + whole.slice(known) + query;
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
