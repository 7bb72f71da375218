// Whether this window's host answers at the window's address. When a host has ended, anybody on the computer can take its
// port, and what the window sent there would be theirs. So a window that may have lost its host first asks for a proof.

import type { HostAccess } from "./host";

/** Every start of a host has a key of its own, which only a host can tell. */
export type Answer = { from: "host"; key: string } | { from: "stranger" } | { from: "nobody" };

export async function askWhoIsThere(access: HostAccess, signal?: AbortSignal | null): Promise<Answer> {
  const challenge = crypto.randomUUID();
  const address = `${access.address}/sealed-key?challenge=${challenge}`;
  const reply = await fetch(address, { cache: "no-store", signal }).catch(() => null);
  if (!reply) return { from: signal?.aborted ? "stranger" : "nobody" };
  try {
    return { from: "host", key: await unseal(await reply.arrayBuffer(), access, challenge) };
  } catch {
    return { from: "stranger" };
  }
}

/** The host seals its key with a ticket that only its windows have, for its own address and as the answer to this question. */
async function unseal(sealed: ArrayBuffer, { address, boot }: HostAccess, challenge: string) {
  const encoder = new TextEncoder();
  const digest = await crypto.subtle.digest("SHA-256", encoder.encode(boot.ticket));
  const ticket = await crypto.subtle.importKey("raw", digest, "AES-GCM", false, ["decrypt"]);
  const additionalData = encoder.encode(`${address} ${challenge}`);
  const algorithm = { name: "AES-GCM", iv: sealed.slice(0, 12), additionalData };
  return new TextDecoder().decode(await crypto.subtle.decrypt(algorithm, ticket, sealed.slice(12)));
}

let isShut = false;

/** Whether the page has to be loaded again before it can go on. */
export const isPageShut = (): boolean => isShut;

/**
 * The page loads nothing more from its address but the host's proof, and its frames nothing at all. A script that a
 * stranger gave it could do all that the app can, and the addresses of pictures and books hold secrets.
 */
export function shutPage({ address }: HostAccess): void {
  if (isShut || !globalThis.document) return;
  isShut = true;
  const inside = "default-src 'none'; img-src data: blob:; style-src 'unsafe-inline'";
  addPolicy(`${inside}; connect-src ${address}/sealed-key`);
  for (const { src, contentWindow } of document.querySelectorAll("iframe")) {
    const veldoScript = `(${addPolicy})(${JSON.stringify(inside)})`;
    if (/^http/.test(src)) contentWindow?.postMessage({ veldoScript }, new URL(src).origin);
  }
}

/** Runs in frames too, where it knows nothing else of this file. */
function addPolicy(content: string): void {
  const policy = document.createElement("meta");
  document.head.append(Object.assign(policy, { httpEquiv: "Content-Security-Policy", content }));
}
