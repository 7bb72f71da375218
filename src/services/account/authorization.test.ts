/*
 * Checks the way to a drive's sign-in page and back against a local test server. The browser is
 * replaced by a spy, so each request can be read from the address that it would have opened, and
 * its state is then handed to takeAuthRequest as a returning link would do.
 */
import { afterAll, expect, it, vi } from "vitest";
import { authBrowser } from "@/device/network/authBrowser";
import { chooseServer } from "../../../test/account/signIn";
import { startTestServer } from "../../../test/account/testServer";
import { openDrivePage, takeAuthRequest } from "./authorization";
import { handleClearToken } from "./session";

/**
 * The space in the client id shows that the address is encoded: it is expected back as "box+id".
 */
const server = await startTestServer({ providers: { boxnet: { clientId: "box id" } } });
await chooseServer(server.url);
afterAll(server.stop);
vi.spyOn(authBrowser, "origin").mockReturnValue(undefined);
const opened = vi.spyOn(authBrowser, "open").mockImplementation(() => {});

async function ask(): Promise<string> {
  await openDrivePage("bind-drive", "boxnet");
  return new URL(opened.mock.lastCall?.[0] ?? "").searchParams.get("state") ?? "";
}

it("counts a return once, for the screen and the drive that were asked for", async () => {
  const older = await ask();
  const state = await ask();
  expect(opened.mock.lastCall?.[0]).toMatch(
    /^https:\/\/account.box.com\/.*client_id=box\+id.*state=state%24/,
  );
  // The older state fails because the second request replaced the first. The others hold a broken
  // escape, no object, or nothing. None of them uses up the stored request.
  for (const other of [older, "state|%", "state|null", ""]) {
    expect(await takeAuthRequest("bind-drive", other)).toBeNull();
  }
  expect(await takeAuthRequest("import-cloud", state)).toBeNull();
  // The nonce still fits, but the drive is taken from the stored request, so the answer stays
  // "boxnet". The second of the two calls finds the request used up.
  const changed = state.replace("boxnet", "dropbox");
  const twice = await Promise.all([changed, state].map((text) => takeAuthRequest("bind-drive", text)));
  expect(twice).toMatchObject([{ service: "boxnet" }, null]);
});

it("forgets a request after half an hour, and with its session", async () => {
  const late = await ask();
  vi.setSystemTime(Date.now() + 31 * 60_000);
  expect(await takeAuthRequest("bind-drive", late)).toBeNull();
  vi.useRealTimers();
  const state = await ask();
  await handleClearToken();
  expect(await takeAuthRequest("bind-drive", state)).toBeNull();
});
