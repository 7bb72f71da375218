// A fake KOReader sync server. Like the reference implementation, it sets each position's timestamp from its own clock.

import { startSmallServer } from "./frame";

export async function startKOReaderServer() {
  const users = new Map<string, string>();
  const positions = new Map<string, Record<string, unknown>>();
  /** Documents for which the server has no book of its own. */
  const strange = new Set<string>();
  const clock = { ahead: 0 };
  const registration = { isOpen: true };
  /** Whether it says nothing about a position that it has taken. */
  const answers = { areEmpty: false };
  const refusal = (status: number, code: number, message: string) => ({ status, body: { code, message } });
  const server = await startSmallServer(({ method, url, headers, body }) => {
    if (headers.accept !== "application/vnd.koreader.v1+json") return refusal(412, 100, "Accept");
    const sent = body.length > 0 ? JSON.parse(body.toString()) : {};
    if (url.pathname === "/users/create") {
      if (!registration.isOpen) return refusal(402, 2005, "User registration is disabled.");
      if (users.has(sent.username)) return refusal(402, 2002, "Username is already registered.");
      users.set(sent.username, sent.password);
      return { status: 201, body: { username: sent.username } };
    }
    const key = users.get(String(headers["x-auth-user"]));
    if (!key || key !== headers["x-auth-key"]) return refusal(401, 2001, "Unauthorized");
    if (url.pathname === "/users/auth") return { body: { authorized: "OK" } };
    const document = sent.document ?? url.pathname.replace("/syncs/progress/", "");
    if (strange.has(document)) return refusal(404, 2004, "Book not found");
    if (method === "GET") return { body: positions.get(document) ?? {} };
    if (typeof sent.percentage !== "number" || !sent.progress || !sent.device)
      return refusal(403, 2003, "Invalid request");
    const timestamp = Math.floor(Date.now() / 1_000) + clock.ahead;
    positions.set(sent.document, { ...sent, timestamp });
    return { body: answers.areEmpty ? "" : { document: sent.document, timestamp } };
  });
  return Object.assign(server, { users, positions, strange, clock, registration, answers });
}
