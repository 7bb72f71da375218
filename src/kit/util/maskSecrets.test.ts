import { expect, it } from "vitest";
import { maskMember, maskSecrets, rememberSecret, rememberSecretsOf } from "./maskSecrets";

it.each([
  ["GET https://me:hidden@drive.test/a/b?key=hidden&x=1 failed", "GET https://drive.test/a/b?*** failed"],
  [
    "Cannot load (http://localhost:1/files/a.png?key=hidden)",
    "Cannot load (http://localhost:1/files/a.png?***)",
  ],
  ['Refused: {"refresh_token":"hid\\"den","code":401}', 'Refused: {"refresh_token":"***","code":401}'],
  ["authorization: Bearer hid.den-1", "authorization: Bearer ***"],
  ["Is it there? See https://site.test/page", "Is it there? See https://site.test/page"],
])("masks the secrets in %s", (text, expected) => {
  expect(maskSecrets(text)).toBe(expected);
});

it("masks secret fields at any depth and keeps the others", () => {
  const record = { key: "1", config: { apiKey: "hidden", passwordHash: "hidden", token: "", user: "me" } };
  expect(JSON.parse(JSON.stringify(record, maskMember))).toEqual({
    key: "1",
    config: { apiKey: "***", passwordHash: "***", token: "", user: "me" },
  });
});

it("masks known secrets in any encoding, but not short ones, which occur in ordinary words", () => {
  const secret = 'p"ä\\ s&s+😀';
  rememberSecretsOf({ password: secret, username: "reader" });
  rememberSecret("book");
  const json = JSON.stringify(secret);
  const ascii = json.replace(/[^ -~]/g, (unit) => `\\u${unit.charCodeAt(0).toString(16).padStart(4, "0")}`);
  const page = secret.replaceAll("&", "&amp;").replaceAll('"', "&quot;");
  const quoted = [secret, json, JSON.stringify(json), ascii, page, encodeURIComponent(secret)];
  quoted.push(encodeURIComponent(json), String(new URLSearchParams([["", secret]])));
  for (const text of quoted)
    expect(maskSecrets(`A reader's book: ${text}.`)).toMatch(/^A reader's book: (\W|%22)*\*{3}(\W|%22)*$/);
});
