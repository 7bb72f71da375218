/*
 * Drives a running account server through test devices and judges it by the codes in its replies
 * and by the raw bytes of its database files. Each test begins with its own server in a shared
 * variable, which a restart replaces with another on the same folder. Time is moved forward on the
 * server instead of being waited for. Many numbers here sit right at the server's limits, such as
 * 601 seconds for a code or a sixteenth device, so they have to change together with those limits.
 */
import { readdirSync, readFileSync, rmSync } from "node:fs";
import { join } from "node:path";
import { afterEach, beforeEach, expect, it, onTestFinished } from "vitest";
import { startProvider } from "../../test/account/provider";
import { printedCode, startTestServer, TestDevice, type TestServer } from "../../test/account/testServer";

const ann = "ann@example.org";
const bob = "bob@example.org";
let server: TestServer;

beforeEach(async () => {
  server = await startTestServer();
});
// Reads the variable when the test ends, so after a restart it stops the newer server.
afterEach(() => server.stop());

/**
 * A device is bound to the server of this moment: make it after a restart, or set its server
 * field.
 */
const device = (id?: string) => new TestDevice(server, id);
/**
 * The prefix also takes in files that SQLite keeps beside the database. Reading as latin1 turns
 * each byte into one character, so ASCII text can be found between binary data; a letter such as ü
 * would not be found.
 */
const onDisk = () =>
  readdirSync(server.folder)
    .filter((name) => name.startsWith("accounts.db"))
    .map((name) => readFileSync(join(server.folder, name), "latin1"))
    .join("");

/**
 * Keeps the folder, and with it the accounts. Settings that are left out are not carried over from
 * the server before.
 */
async function restart(settings?: Parameters<typeof startTestServer>[0]): Promise<void> {
  await server.stop();
  server = await startTestServer(settings, server.folder);
}

it("takes a code once, for its own address, and for ten minutes", async () => {
  const phone = device();
  const proof = await phone.proofOf(ann);
  await phone.proofOf(bob);
  // Ann's digits are sent with Bob's address. Bob has a code waiting too, so the refusal comes
  // from the digest, which covers address and digits together.
  expect((await phone.signInWith({ ...proof, code: proof.code.replace(ann, bob) })).code).toBe(400);
  // Either request may win, hence the sorting. Looking a code up doesn't use it; deleting its row
  // does, and that works once.
  const both = await Promise.all([phone.signInWith(proof), device("other").signInWith(proof)]);
  expect(both.map(({ code }) => code).sort()).toEqual([200, 400]);
  const late = await phone.proofOf(ann);
  // A code lasts 10 * 60 = 600 seconds, so at 601 it has expired.
  server.pass(601);
  expect((await phone.signInWith(late)).code).toBe(400);
});

it("allows ten guesses a day, whatever codes are asked for and however often the server starts", async () => {
  // Each round asks for a new code, which replaces the old one but must not reset the count. The
  // capitals show that another spelling counts for the same address.
  for (let guess = 0; guess < 9; guess++) {
    await device().proofOf(ann);
    expect((await device().signInWith({ provider: "email", code: `${ann.toUpperCase()}#x` })).code).toBe(400);
  }
  await restart();
  const proof = await device().proofOf(ann);
  // The tenth wrong guess. The right code then gets 429, because the limit is checked before the
  // code is looked up.
  await device().signInWith({ provider: "email", code: `${ann}#x` });
  expect((await device().signInWith(proof)).code).toBe(429);
  server.pass(24 * 3600);
  await device().signIn(ann);
});

it("shares its accounts with a second server on its folder", async () => {
  const second = await startTestServer(undefined, server.folder);
  // The hook after each test stops just the server in the shared variable, so this one needs its
  // own.
  onTestFinished(() => second.stop());
  const phone = await device("phone").signIn(ann);
  const tablet = await new TestDevice(second, "tablet").signIn(ann);
  // Swapped, so that each refresh token is renewed by the server that did not issue it, both at
  // the same time.
  phone.server = second;
  tablet.server = server;
  const renewed = await Promise.all([phone.renew(), tablet.renew()]);
  expect(renewed.map(({ code }) => code)).toEqual([200, 200]);
});

it("sends no codes without end, and none to a text that is more than an address", async () => {
  const ask = async (email: string) => (await device().post("public/user/send_email_code", { email })).code;
  // The texts try a list, a line break that would add a mail header, a display name, a domain
  // without a dot, and a terminal escape, which matters because codes may be printed.
  for (const email of [
    "a@b.org,c@d.org",
    "a@b.org\nBcc: c@d.org",
    "Ann <a@b.org>",
    "a@b",
    "\u001b[2J@b.org",
  ]) {
    expect(await ask(email), email).toBe(400);
  }
  // The refused texts above never reached sendCode, so the count for Ann starts at zero here.
  for (let count = 0; count < 20; count++) expect(await ask(ann)).toBe(200);
  expect(await ask(ann)).toBe(429);
});

it("renews a session whose replies were lost, and forgets a refresh token once its successor is used", async () => {
  const phone = await device().signIn(ann);
  const first = phone.refreshToken;
  const renewUnheard = () => device().post("public/user/refresh_token", { refresh_token: first });
  // A token counts while its expiry is later than now, so after exactly 3600 seconds it no longer
  // does.
  server.pass(3600);
  expect((await phone.post("member/user/get_info")).code).toBe(402);
  // Twenty is more than the eight unclaimed grants that are kept. The older ones are dropped, but
  // the first refresh token must go on working.
  for (let lost = 0; lost < 20; lost++) await renewUnheard();
  // This still uses the first token. The delayed renewal after it keeps the seven newest grants
  // beside its own, the phone's among them, so the phone's access token goes on counting.
  await phone.renew();
  // A renewal that was delayed on its way to the server.
  await renewUnheard();
  expect((await phone.post("member/user/get_info")).code).toBe(200);
  // The first use of a successor deletes the device's other grants, the first token's included,
  // which is why the next line expects 401.
  expect((await phone.renew()).code).toBe(200);
  expect((await renewUnheard()).code).toBe(401);
});

it("lets a sixteenth device do nothing but remove others", async () => {
  const first = await device("0").signIn(ann);
  for (let id = 1; id < 15; id++) await device(String(id)).signIn(ann);
  // A known device signs in again at the limit: it has only fourteen others, so it doesn't wait.
  await device("3").signIn(ann);
  // Has the same uuid as Ann's first device but belongs to Bob, to show later that removing hers
  // leaves his alone.
  const stranger = await device("0").signIn(bob);
  const extra = device("extra");
  const refusal = await extra.signInWith(await extra.proofOf(ann));
  expect([refusal.code, refusal.data.devices.length, extra.refreshToken]).toEqual([20010, 16, ""]);
  expect((await extra.post("pro/thirdparty/get_sync_token")).code).toBe(402);
  // Fifteen, not sixteen: the ordinary list leaves out the waiting device.
  expect((await first.post("member/user/get_devices")).data.devices).toHaveLength(15);
  await extra.post("member/user/remove_devices", { device_uuids: ["0"] });
  expect([(await first.post("member/user/get_info")).code, (await first.renew()).code]).toEqual([402, 401]);
  expect((await stranger.renew()).code).toBe(200);
  // Removing a device doesn't lift the waiting mark. A new sign-in now counts fourteen others and
  // gets a full session.
  await extra.signIn(ann);
});

it("keeps each account's credentials and sync data to itself, and nothing readable on the disk", async () => {
  const [phone, tablet] = [await device().signIn(ann), await device("tablet").signIn(ann)];
  const stranger = await device().signIn(bob);
  // The ü and the 字 take more than one byte each, so a round trip that mixed up bytes and
  // characters would show.
  const notes = JSON.stringify([{ text: "a private thought \u0000 ünd 字" }]);
  const source = { default_sync_option: "webdav", default_sync_token: "a kept part" };
  await phone.post("member/user/update_config", { is_enable_veldo_sync: "yes", ...source });
  await phone.post("pro/thirdparty/update_sync_data", { notes, sync: "{}" });
  const { data: sealed } = await phone.post("pro/thirdparty/encrypt_token", { token: "password" });
  const read = async (by: TestDevice) => [
    (await by.post("pro/thirdparty/get_sync_data_by_type", { type: "notes" })).data,
    (await by.post("pro/thirdparty/decrypt_token", sealed)).data?.token,
    (await by.post("pro/thirdparty/get_sync_token")).data.default_sync_token,
  ];
  expect(await read(tablet)).toEqual([notes, "password", "a kept part"]);
  // The stranger sends the very same sealed text as the tablet and still gets no token.
  expect(await read(stranger)).toEqual(["", undefined, ""]);
  for (const secret of ["private thought", "a kept part", phone.accessToken, phone.refreshToken]) {
    expect(onDisk()).not.toContain(secret);
  }
  // Turning sync off clears the notes and the kept token, while the sealed password can still be
  // opened.
  await phone.post("member/user/update_config", { is_enable_veldo_sync: "no", ...source });
  expect(await read(tablet)).toEqual(["", "password", ""]);
});

it("adds and removes logins, and never joins accounts by the address that a provider names", async () => {
  const provider = await startProvider();
  onTestFinished(provider.stop);
  // The provider names Ann's address for whoever signs in.
  provider.server.service.on("beforeUserinfo", (reply) => Object.assign(reply.body, { email: ann }));
  await restart({ providers: { google: provider.registration, github: provider.registration } });
  const phone = await device().signIn(ann);
  const logins = async (of: TestDevice) => (await of.post("member/user/get_logins")).data;

  const impostor = device();
  await impostor.signInWith({ provider: "github", code: "1" });
  expect(await logins(impostor)).toEqual(["github"]);
  // Refused because the login already belongs to the impostor's account.
  expect((await phone.post("member/user/add_login", { provider: "github", code: "2" })).code).toBe(409);
  // Microsoft is a known provider name, so the proof has a valid shape and fails only for want of
  // a registration.
  expect(await phone.post("member/user/add_login", { provider: "microsoft", code: "3" })).toMatchObject({
    msg: "This provider is not set up on this server.",
  });
  await phone.post("member/user/add_login", { provider: "google", code: "4" });
  const tablet = device("tablet");
  // The login was added to the phone's account just before, so the tablet lands there and makes no
  // account of its own.
  await tablet.signInWith({ provider: "google", code: "5" });
  expect(await logins(tablet)).toEqual(["email", "google"]);
  await phone.post("member/user/remove_login", { provider: "email" });
  expect((await phone.post("member/user/remove_login", { provider: "google" })).code).toBe(409);
  expect(await logins(phone)).toEqual(["google"]);
});

it("takes only Apple's own tokens for this app, also while the server's clock is a little slow", async () => {
  const [apple, forger] = [await startProvider(), await startProvider()];
  onTestFinished(async () => void (await Promise.all([apple.stop(), forger.stop()])));
  // The forger's tokens now name the right issuer, so just their signature gives them away.
  forger.server.issuer.url = apple.server.issuer.url;
  await restart({ providers: { apple: { clientId: "veldo", identityUrl: apple.keysUrl } } });
  // A token issued a minute ahead looks the same as a server clock that is a minute slow; the
  // server tolerates two.
  const iat = Math.floor(Date.now() / 1_000) + 60;
  const signIn = async (by: typeof apple, aud: string) => {
    const scopesOrTransform = (_head: unknown, claims: object) =>
      void Object.assign(claims, { aud, iat, sub: "1" });
    const code = await by.server.issuer.buildToken({ scopesOrTransform });
    return (await device().signInWith({ provider: "apple", code })).code;
  };
  expect([await signIn(forger, "veldo"), await signIn(apple, "other"), await signIn(apple, "veldo")]).toEqual(
    [400, 400, 200],
  );
});

it("deletes an account for its owner's proof only, and leaves nothing of it", async () => {
  const phone = await device("Ann's phone").signIn(ann);
  const stranger = await device().signIn(bob);
  await phone.post("pro/thirdparty/update_sync_data", { notes: "[]" });
  expect((await phone.post("member/user/delete_account", await phone.proofOf(bob))).code).toBe(403);
  // Shows that the search can find the address at all, or its absence further down would prove
  // nothing.
  expect(onDisk()).toContain(ann);
  expect((await phone.post("member/user/delete_account", await phone.proofOf(ann))).code).toBe(200);
  for (const trace of [ann, "Ann's phone", "notes\u0000"]) expect(onDisk()).not.toContain(trace);
  expect([(await phone.renew()).code, (await stranger.renew()).code]).toEqual([401, 200]);
  // The code itself is good; the closed login is what refuses.
  expect((await phone.signInWith(await phone.proofOf(ann))).code).toBe(403);

  await restart({ allowedEmails: ["Ann@example.org"] });
  const again = await device().signIn(ann);
  expect((await again.post("pro/thirdparty/get_sync_data_by_type", { type: "notes" })).data).toBe("");
  // Bob is not on the list but has an account already, so he can still sign in. Eve has none and
  // gets no code.
  await device().signIn(bob);
  await device().proofOf("eve@example.org");
  expect(printedCode(server, "eve@example.org")).toBe("");
});

it("does not start with a new key beside old accounts, nor with a mistake in its settings", async () => {
  await device().signIn(ann);
  // The database stays behind, and the account keys in it were sealed with the key that is now
  // gone.
  rmSync(join(server.folder, "server.key"));
  await expect(startTestServer(undefined, server.folder)).rejects.toThrow("server.key is missing");
  const mistake = startTestServer({ smtp: { url: "user:password@host", from: "" } });
  // The $ makes the message end there, so the mistaken value, which holds a password, can't follow
  // it.
  await expect(mistake).rejects.toThrow(/"smtp.url" is missing, unknown or wrongly written.$/);
});

it("counts the callers behind a proxy of this computer one by one", async () => {
  const ask = async (number: number, callers: string) => {
    // Each request names a different address, so the limit for one address stays out of the way
    // and only the caller's is measured.
    const reply = await fetch(`${server.url}/api/v1/public/user/send_email_code`, {
      method: "POST",
      headers: { "x-forwarded-for": callers },
      body: JSON.stringify({ email: `${number}@example.org` }),
    });
    return (await reply.json()).code;
  };
  // What stands before the last one is the caller's own word.
  for (let number = 0; number < 200; number++)
    expect(await ask(number, `10.0.0.${number}, 203.0.113.1`)).toBe(200);
  // The first entry was seen before and the last has used up its 200. A new last entry, on the
  // next line, starts its own count.
  expect(await ask(200, "10.0.0.1, 203.0.113.1")).toBe(429);
  expect(await ask(200, "203.0.113.2")).toBe(200);
});
