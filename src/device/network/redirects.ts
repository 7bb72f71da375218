// Where a redirect leads. The platforms would take all headers along, and keys stand in headers of many names: another
// server gets only those that tell nothing about the user.

import type { HttpRequestHead } from "../host/hostProtocol";

export const MOST_REDIRECTS = 20;

export type Asked = Pick<HttpRequestHead, "url" | "method" | "headers"> & {
  /** Whether the body goes again. */
  hasBody: boolean;
};

const plainHeaders = ["accept", "accept-language", "content-type", "range", "user-agent"];

/** The next request, as browsers make it; null when the reply is no redirect. */
export function afterRedirect(asked: Asked, status: number, location: string | null): Asked | null {
  if (![301, 302, 303, 307, 308].includes(status) || !location) return null;
  const url = new URL(location, asked.url);
  const isForeign = url.origin !== new URL(asked.url).origin;
  const isRead = status === 303 ? asked.method !== "HEAD" : status < 303 && asked.method === "POST";
  const kept = Object.entries(asked.headers).filter(([written]) => {
    const name = written.toLowerCase();
    if (isRead && /^content-(type|length)$/.test(name)) return false;
    return !isForeign || plainHeaders.includes(name);
  });
  return {
    url: url.href,
    method: isRead ? "GET" : asked.method,
    headers: Object.fromEntries(kept),
    hasBody: asked.hasBody && !isRead,
  };
}
