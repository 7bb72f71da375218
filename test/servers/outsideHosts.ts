// A fake server that replaces all external hosts, and shared checks of requests. Signatures are verified with Node's
// crypto module.

import { createHash, createHmac } from "node:crypto";
import { type HttpClient, httpClient } from "@/plugins/serviceHttp";
import { type SmallReply, type SmallRequest, startSmallServer } from "./frame";

export interface Call {
  /** Host and path. */
  at: string;
  query: Record<string, string>;
  headers: SmallRequest["headers"];
  method: string;
  text: string;
}

export async function startOutsideHosts(answer: (call: Call) => SmallReply) {
  const server = await startSmallServer(({ url, method, headers, body }) =>
    answer({
      at: url.pathname.slice(1),
      query: Object.fromEntries(url.searchParams),
      method,
      headers,
      text: body.toString(),
    }),
  );
  const client: HttpClient = (wanted) =>
    httpClient({ ...wanted, url: wanted.url.replace(/^https?:\//, server.url) });
  return Object.assign(server, { client });
}

export const digest = (kind: string, text: string): string => createHash(kind).update(text).digest("hex");

/**
 * Whether the `Authorization` header is the correct signature of this request, for the scope and headers that it names.
 */
export function isSigned(
  { at, method, query, headers, text }: Call,
  secret: string,
  timeHeader: string,
): boolean {
  const [, algorithm, scope = "", names = "", signature] =
    /^(\S+) Credential=testid\/(\S+), SignedHeaders=(\S+), Signature=(\w+)$/.exec(
      headers.authorization ?? "",
    ) ?? [];
  const cut = at.indexOf("/");
  const lines = names
    .split(";")
    .map((name) => `${name}:${name === "host" ? at.slice(0, cut) : headers[name]}\n`);
  const canonical = [
    method,
    at.slice(cut),
    new URLSearchParams(query),
    lines.join(""),
    names,
    digest("sha256", text),
  ];
  const toSign = [algorithm, headers[timeHeader], scope, digest("sha256", canonical.join("\n"))].join("\n");
  let key = Buffer.from(secret);
  for (const part of [...scope.split("/"), toSign]) key = createHmac("sha256", key).update(part).digest();
  return key.toString("hex") === signature;
}
