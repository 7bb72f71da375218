// The app's clients against the real server, with bodies of real size.

import { afterAll, expect, it } from "vitest";
import { cacheDirectory, files } from "@/device/storage/files";
import { signIn } from "../../../test/account/signIn";
import { startTestServer } from "../../../test/account/testServer";
import { getTransStream, sendToKindle } from "./readerApi";
import { decryptToken, encryptToken, getThirdpartyRequest } from "./thirdpartyApi";

const server = await startTestServer();
afterAll(server.stop);

it("gets through with a token that the server refuses before it has read a large body", async () => {
  await signIn(server);
  // "é" takes two bytes in UTF-8, so 4,000,000 characters make a body of about 8 MB.
  const notes = JSON.stringify(["é".repeat(4_000_000)]);
  server.pass(3600);
  expect((await getThirdpartyRequest().updateSyncData({ notes })).code).toBe(200);
  // Compared first, so that a failure prints a boolean instead of a difference of millions of
  // characters.
  expect((await getThirdpartyRequest().getSyncDataByType({ type: "notes" })).data === notes).toBe(true);

  const book = files.join(cacheDirectory, "1.pdf");
  await files.write(book, new Uint8Array(25 * 1024 * 1024));
  // Repeated before each client's request, because the one before may have left a fresh token.
  server.pass(3600);
  expect((await sendToKindle(book, "a@kindle.com", "a.pdf"))?.msg).toContain("No email service");
  server.pass(3600);
  expect(await getTransStream("a", "", "", () => {})).toMatchObject({ code: 20006 });
});

it("gives back a credential that holds a private key", async () => {
  await signIn(server);
  // The password mixes characters of one, two and three bytes in UTF-8 with "#" and a space, and
  // the key makes the JSON text longer than 7,000 characters.
  const credential = { password: "pä#ss 字", privateKey: "k".repeat(7_000) };
  await encryptToken("sftp", credential);
  expect((await decryptToken("sftp")).data?.token).toBe(JSON.stringify(credential));
});
