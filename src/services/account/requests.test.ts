// The clients against a server that answers as each test says.

import { createServer, type IncomingHttpHeaders, type ServerResponse } from "node:http";
import { text } from "node:stream/consumers";
import { afterAll, beforeEach, expect, it, vi } from "vitest";
import { cacheDirectory, files } from "@/device/storage/files";
import { ConfigService } from "@/kit/settings/configService";
import { listen, portOf } from "../../../host/listen";
import { chooseServer } from "../../../test/account/signIn";
import { useAlerts } from "../alert";
import { setNavigator } from "../navigation";
import { setToastDisplay } from "../toast";
import { TokenService } from "../tokenService";
import {
  getAnswerStream,
  getBatchTrans,
  getDictionary,
  getTransStream,
  getTTSAudio,
  sendToKindle,
} from "./readerApi";
import { handleClearToken } from "./session";
import { decryptToken, encryptToken, onSyncCallback } from "./thirdpartyApi";
import { getUserRequest, loginRegister, updateUserConfig } from "./userApi";

interface Asked {
  name: string;
  body: string;
  headers: IncomingHttpHeaders;
}

/**
 * Filled once a request's body has been read in full. Tests pick entries by index, so beforeEach
 * starts each of them with an empty list.
 */
let asked: Asked[];
/** Gives the envelope, or answers itself. */
let answer: (request: Asked, response: ServerResponse) => unknown;
/**
 * Toast texts and opened paths share one list, so a test can check their order as well.
 */
let shown: string[];

/**
 * Plays the account server. What `answer` returns is sent as JSON; a response that `answer` has
 * ended or destroyed itself is left as it is.
 */
const server = createServer(async (request, response) => {
  const seen = {
    name: request.url?.split("/").at(-1) ?? "",
    body: await text(request),
    headers: request.headers,
  };
  // No await stands between this and the call of `answer`, so a request seen in `asked` has
  // already reached its handler. The polls below rely on that.
  asked.push(seen);
  const reply = await answer(seen, response);
  if (!response.writableEnded && !response.destroyed) response.end(JSON.stringify(reply));
});
// Port 0 lets the system pick a free port, which beforeEach reads back with portOf.
await listen(server, 0, "127.0.0.1");
afterAll(() => void server.close());

/**
 * Keeps expected errors out of the test output and records them for the check that no token is
 * logged.
 */
const logged = vi.spyOn(console, "error").mockImplementation(() => {});
setToastDisplay({ show: ({ text }) => shown.push(text), hide: () => {} });
setNavigator({ push: (path) => shown.push(path), replace: () => {}, back: () => {} });

beforeEach(async () => {
  [asked, shown] = [[], []];
  await chooseServer(`http://127.0.0.1:${portOf(server)}`);
  // With an empty `expires_at` the device knows of no expiry, so a request goes out with the old
  // token and only the server's 402 leads to a renewal.
  const tokens = { access_token: "old", refresh_token: "first", expires_at: "", is_authed: "yes" };
  for (const [key, value] of Object.entries(tokens)) await TokenService.setToken(key, value);
});

const ok = (data: unknown = {}) => ({ code: 200, data });
/**
 * The server counts `expires_at` in seconds, here one hour ahead, while the stored value that the
 * next test sets is in milliseconds.
 */
const renewed = () =>
  ok({ access_token: "new", refresh_token: "second", expires_at: Date.now() / 1000 + 3600 });
/**
 * Builds server-sent events, each closed by a blank line. Text put in front, such as `event:
 * error\n`, belongs to the first message only.
 */
const events = (...messages: unknown[]) =>
  messages.map((message) => `data: ${JSON.stringify(message)}\n\n`).join("");
/**
 * A request without an authorization header leaves just its name, so the bare "refresh_token"
 * expected below also shows that a renewal carries no access token.
 */
const sent = () => asked.map(({ name, headers }) => `${name} ${headers.authorization ?? ""}`.trim());
const speak = () => getTTSAudio("a", "en", "af_heart", 1, 1, true);
const config = { is_enable_veldo_sync: "yes", default_sync_option: null, default_sync_token: "" };

it.each([
  ["has expired on the device", () => String(Date.now() + 59_000)],
  ["is called expired by the server", () => ""],
])("renews a token that %s once for all, and each stream gets its own answer", async (_how, expiry) => {
  await TokenService.setToken("expires_at", expiry());
  // Any request with the old token is refused: plain ones by a 402 envelope, streams by an error
  // event inside a normal response. A stream echoes its own text, so mixed-up answers would show.
  answer = ({ name, body, headers }, response) => {
    if (name === "refresh_token") return renewed();
    const isExpired = headers.authorization === "Bearer old";
    if (!name.endsWith("stream")) return isExpired ? { code: 402 } : ok();
    const whole = events({ data: { text: JSON.parse(body).text } }, { done: true });
    return response.end(isExpired ? `event: error\n${events({ code: 402 })}` : whole);
  };
  const stream = async (text: string) => {
    const pieces: string[] = [];
    const { done } = await getTransStream(text, "", "", (piece) => pieces.push(piece.text));
    // Gives the text only for a stream that reported its end. A piece delivered twice would appear
    // as "eins,eins" and fail the comparison.
    return done && pieces.join();
  };
  const all = [getUserRequest().getUserInfo(), speak(), speak(), stream("eins"), stream("zwei")];
  expect(await Promise.all(all)).toMatchObject([{ code: 200 }, { code: 200 }, { code: 200 }, "eins", "zwei"]);
  // Five requests meet the expired token together, yet they must share one renewal, which replaces
  // the stored refresh token "first" by "second".
  expect(sent().filter((line) => line.startsWith("refresh_token"))).toEqual(["refresh_token"]);
  expect(await TokenService.getToken("refresh_token")).toBe("second");
});

it("tries twice under one id, and lets the next request wait for that", async () => {
  // `get_info` is refused even with the new token, so the client has to give up after its second
  // try and hand on the 402.
  answer = ({ name }) => (name === "refresh_token" ? renewed() : name === "get_info" ? { code: 402 } : ok());
  const [first] = await Promise.all([getUserRequest().getUserInfo(), updateUserConfig(config)]);
  expect(first.code).toBe(402);
  expect(sent()).toEqual([
    "get_info Bearer old",
    "refresh_token",
    "get_info Bearer new",
    "update_config Bearer new",
  ]);
  // Entry 1 is the renewal, so 0 and 2 are the two tries of the same request.
  expect(asked[2]?.headers["x-request-id"]).toBe(asked[0]?.headers["x-request-id"]);
});

it("answers what the reader waits for while a page is being translated", async () => {
  // Each batch request stays open until `finish` is called, and puts its own resolver there.
  let finish = () => {};
  answer = ({ name }) =>
    name === "get_llm_batch_trans" ? new Promise((done) => (finish = () => done(ok()))) : ok();
  const pages = [getBatchTrans(["a"], "", "", true), getBatchTrans(["b"], "", "", true)];
  // Waits until the first batch is held by the server; the second must stay back while the
  // dictionary and account requests get through.
  await expect.poll(sent).toHaveLength(1);
  await Promise.all([getDictionary("a", "", ""), getUserRequest().getUserInfo()]);
  expect(sent().filter((line) => line.includes("batch"))).toHaveLength(1);
  finish();
  // The fourth request is the second batch. Calling `finish` before it arrives would only resolve
  // the first again and leave the second page hanging.
  await expect.poll(sent).toHaveLength(4);
  finish();
  await Promise.all(pages);
});

// A connection that breaks gives 503, an answer that cannot be used gives 500. Even a 401 counts
// as unusable here when it comes with that HTTP status from something in between.
it.each<[string, typeof answer, number]>([
  ["no reply", (_request, response) => response.destroy(), 503],
  [
    "half a reply",
    (_request, response) => new Promise((done) => response.write("{", () => done(response.destroy()))),
    503,
  ],
  ["a proxy's 401", (_request, response) => response.writeHead(401).end('{"code":401}'), 500],
  ["a login page", (_request, response) => response.end("<html>"), 500],
  ["a success without tokens", () => ok(), 500],
])("stays signed in when a renewal meets %s", async (_what, failure, code) => {
  answer = (request, response) =>
    request.name === "refresh_token" ? failure(request, response) : { code: 402 };
  expect((await encryptToken("webdav", {})).code).toBe(code);
  // Both values must survive, so that a later renewal can still succeed.
  expect(await Promise.all(["is_authed", "refresh_token"].map(TokenService.getToken))).toEqual([
    "yes",
    "first",
  ]);
});

it("ends a refused session, and stores no renewal that arrives after a sign-out", async () => {
  // Signs out while the renewal is under way, so its tokens reach a device that has already
  // forgotten the account.
  answer = async ({ name }) => {
    if (name !== "refresh_token") return { code: 402 };
    await handleClearToken();
    return renewed();
  };
  await getUserRequest().getUserInfo();
  expect(await TokenService.getToken("access_token")).toBe("");
  expect(await updateUserConfig(config)).toBe(false);
  // Ending the session is not awaited by `reported`, hence the poll. The two entries come from
  // updateUserConfig alone, as handleClearToken shows nothing.
  await expect.poll(() => shown).toEqual(["Authorization failed, please login again", "/login"]);
});

it("goes on with the full token after the device limit, and logs no token", async () => {
  // Removes the "yes" that beforeEach stored, or the check of `is_authed` below would find it.
  await handleClearToken();
  answer = () => ({ code: 20010, msg: "Too many", data: { access_token: "limited" } });
  await loginRegister("apple", "code");
  // loginProof copies the provider's scope, and JSON.stringify drops a property that is undefined.
  expect(JSON.parse(asked[0]?.body ?? "")).not.toHaveProperty("scope");
  expect(await TokenService.getToken("is_authed")).toBe("");
  answer = () => ok({ access_token: "full", refresh_token: "first" });
  await getUserRequest().removeDeivce({ device_uuids: ["1"] });
  await loginRegister("email", "code");
  await getUserRequest().getUserInfo();
  // Entries 0 and 2 are the sign-ins. The limited token serves for removing a device, and the
  // second sign-in replaces it.
  expect([sent()[1], sent()[3]]).toEqual(["remove_devices Bearer limited", "get_info Bearer full"]);
  expect(JSON.stringify(logged.mock.calls)).not.toContain("limited");
});

it("ends a stream that breaks off, fails or is given up, with the pieces so far", async () => {
  const history = [1, 2, 3, 4, 5, 6, 7].map((turn) => ({ role: "user", content: String(turn) }));
  // The first message cannot be parsed and must be skipped without ending the stream.
  const start = `data: no JSON\n\n${events({ data: { text: "字" } })}`;
  const ask = async (finish: typeof answer, stop?: AbortController) => {
    answer = (request, response) => response.write(start) && finish(request, response);
    let text = "";
    const hear = (piece: { text: string }) => {
      text += piece.text;
      stop?.abort();
    };
    const { done, code } = await getAnswerStream("", "Why?", history, "chat", hear, stop?.signal);
    return [text, done, code];
  };
  expect(await ask((_request, response) => response.end())).toEqual(["字", undefined, 503]);
  const failure = `event: error\n${events({ code: 20006 })}`;
  expect(await ask((_request, response) => response.end(failure))).toEqual(["字", undefined, 20006]);
  // Holds the response open until the client leaves, so only the abort made on the first piece can
  // end this stream.
  const untilLeft: typeof answer = (_request, response) => new Promise((left) => response.on("close", left));
  expect(await ask(untilLeft, new AbortController())).toEqual(["字", undefined, 503]);
  // Of seven turns the oldest two are left out, and 3 to 7 are sent.
  expect(JSON.parse(asked[0]?.body ?? "").history).toEqual(history.slice(2));
});

it("binds a drive without sending or storing its whole credential", async () => {
  // Encrypting puts "sealed" before the text it was sent, and decrypting cuts those six letters
  // off again. The accented and Chinese letters must survive the round trip.
  answer = ({ name, body }) => {
    const { token, encrypted_token } = JSON.parse(body);
    if (name === "auth_token") return ok({ refresh_token: "gehéim 字" });
    return ok(token ? { encrypted_token: `sealed${token}` } : { token: encrypted_token.slice(6) });
  };
  // The part after "$" becomes the drive's region, here "2".
  expect((await onSyncCallback("pcloud", "code$2")).code).toBe(200);
  expect(ConfigService.getAllListConfig("dataSourceList")).toEqual(["pcloud"]);
  const { data } = await decryptToken("pcloud");
  expect(JSON.parse(data?.token ?? "")).toMatchObject({
    refresh_token: "gehéim 字",
    region: "2",
    service: "pcloud",
  });
  const parts = (await TokenService.getToken("pcloud_token")).split("#sealed");
  // Each stored part is decoded by itself, and none may reveal readable pieces of the credential.
  for (const part of parts) expect(Buffer.from(part, "base64").toString()).not.toMatch(/geh|pcloud/);
  answer = () => ok({ token: "short" });
  expect((await decryptToken("pcloud")).code).toBe(500);
  expect(await decryptToken("dropbox")).toEqual({});
});

it("alerts once for a used-up voice quota, and again after ten seconds", async () => {
  // 5400 seconds are the 1.5 hours in the message.
  answer = () => ({ code: 20009, data: { ttl: 5400 } });
  await Promise.all([speak(), speak()]);
  expect(useAlerts.getState()).toMatchObject([{ message: expect.stringMatching(/reset in 1.5 hours$/) }]);
  // Only the date is faked, so network and timers keep running. The calls come at 0, 5.5 and 11
  // seconds: the third alerts although the second was just 5.5 seconds earlier, so a silenced call
  // does not prolong the wait.
  vi.useFakeTimers({ toFake: ["Date"] });
  useAlerts.getState()[0]?.dismiss();
  for (const alerts of [0, 0, 1]) {
    expect((await speak())?.code).toBe(20009);
    expect(useAlerts.getState()).toHaveLength(alerts);
    vi.setSystemTime(Date.now() + 5_500);
  }
  vi.useRealTimers();
});

it("sends a book as a form and tells how far it is", async () => {
  const path = files.join(cacheDirectory, "1.txt");
  await files.write(path, "Es war einmal");
  answer = () => ok();
  expect((await sendToKindle(path, "a@kindle.com", "Märchen.txt"))?.code).toBe(200);
  // The file's content must follow its type after exactly one blank line, under the given name
  // instead of "1.txt".
  expect(asked[0]?.body).toMatch(/a@kindle.com[\s\S]*Märchen.txt[\s\S]*text\/plain\r\n\r\nEs war einmal/);
  expect(shown).toEqual(["Sending 100%"]);
});
