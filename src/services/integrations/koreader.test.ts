/*
 * Tests reading progress sync against a small KOReader server, and the file id by which devices
 * recognise the same book. Each test signs in afresh, places positions locally and on the server,
 * then syncs and compares both sides with the returned counts.
 */
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { files } from "@/device/storage/files";
import { ConfigService } from "@/kit/settings/configService";
import { startKOReaderServer } from "../../../test/servers/koreader";
import { testBook } from "../../../test/testRecords";
import { getBookPartialMd5 } from "../library/getBookPartialMd5";
import { bookPath } from "../library/libraryFolders";
import { DatabaseService } from "../records/databaseService";
import { koreader, serviceRecords } from "./outsideServices";

let server: Awaited<ReturnType<typeof startKOReaderServer>>;
const book = (key: string) => testBook({ key, name: key });
const signIn = (password: string) =>
  koreader.verifyAndBuildKOReaderSyncConfig({ serverUrl: ` ${server.url}// `, username: "ann", password });
const place = (key: string) => ConfigService.getObjectConfig(key, "recordLocation", {});
const read = (key: string, xpath: string, timestamp: number) =>
  ConfigService.setObjectConfig(key, { cfi: "kept", xpath, timestamp, percentage: "0.25" }, "recordLocation");
/**
 * Ids are made from the keys here, so no book files are needed and id2 plainly belongs to book 2.
 */
const sync = () => koreader.syncKOReaderProgress(async ({ key }) => `id${key}`);

beforeEach(async () => {
  vi.spyOn(console, "error").mockImplementation(() => {});
  server = await startKOReaderServer();
  await serviceRecords.write("koReaderSyncConfig", await signIn("secret"));
  await DatabaseService.deleteAllRecords("books");
});
afterEach(() => server.stop());

it("registers a new name, and answers a wrong password with the first refusal", async () => {
  expect(server.users.get("ann")).toBe("5ebe2294ecd0e0f08eab7690d2a6ee69");
  expect(ConfigService.getItem("thirdpartyToken")).not.toContain("5ebe2294");
  await expect(signIn("wrong")).rejects.toMatchObject({ status: 401, message: "Unauthorized" });
  // With registration closed, the caller must still see the 401 of the sign-in, not the refusal to
  // register.
  server.registration.isOpen = false;
  await expect(signIn("wrong")).rejects.toMatchObject({ status: 401 });
  await expect(signIn(" ")).rejects.toThrow("Please fill in all fields");
});

it("lets the newer position hold in each book, and goes on after one that fails", async () => {
  const keys = ["1", "2", "3", "4", "5", "6"];
  for (const key of keys) await DatabaseService.saveRecord(book(key), "books");
  for (const key of keys.slice(1)) read(key, "here", 1_000);
  for (const [key, timestamp] of [
    ["3", 1_100],
    ["4", 900],
    ["5", 1_000],
  ] as const) {
    server.positions.set(`id${key}`, { progress: "there", percentage: 45.3, device: "ink", timestamp });
  }
  server.fault = ({ path }) => (path.endsWith("id2") ? "fail" : undefined);

  // Book 1 has no position anywhere, 2 fails and 5 has equal times, which makes three skipped.
  // Book 3 is pulled (1,100 beats 1,000); 4 is pushed (1,000 beats 900), as is 6, which the server
  // lacks. Matched are 3, 4 and 5, whose positions the server returned.
  expect(await sync()).toEqual({
    checkedBooks: 6,
    matchedBooks: 3,
    pulledBooks: 1,
    pushedBooks: 2,
    skippedBooks: 3,
    failure: expect.objectContaining({ status: 500 }),
  });
  // The server's 45.3 is stored as a fraction in a string; the pattern allows for a quotient just
  // below 0.453. The cfi survives because a pull keeps fields that the server does not send.
  expect(place("3")).toEqual({
    cfi: "kept",
    xpath: "there",
    timestamp: 1_100,
    percentage: expect.stringMatching(/^0\.45[23]/),
  });
  expect(server.positions.get("id4")).toMatchObject({
    progress: "here",
    percentage: 0.25,
    device: "Veldo Reader",
  });
  expect(server.positions.get("id5")).toMatchObject({ progress: "there" });
});

it("is not moved back by its own push, whatever the server's clock says", async () => {
  // The local times are only 60 apart, far less than this lead. If the server's time for page one
  // were simply compared with 1,060, page one could replace page two.
  server.clock.ahead = 3_600;
  await DatabaseService.saveRecord(book("7"), "books");
  read("7", "page one", 1_000);
  await sync();
  read("7", "page two", 1_060);
  await sync();
  expect(await sync()).toMatchObject({ pulledBooks: 0, pushedBooks: 0 });
  expect(place("7")).toMatchObject({ xpath: "page two" });
  expect(server.positions.get("id7")).toMatchObject({ progress: "page two" });
});

it("has sent a position also when the server answers with nothing", async () => {
  server.answers.areEmpty = true;
  await DatabaseService.saveRecord(book("9"), "books");
  read("9", "here", 1_000);
  const { pushedBooks, failure } = await sync();
  expect({ pushedBooks, failure }).toEqual({ pushedBooks: 1, failure: undefined });
});

// The sizes 1,024 and 1,025 lie on either side of one KiB, and 1,050,000 just exceeds one MiB
// (1,048,576).
it.each([
  [500, "21f0df72cce9bc7da8dae2512ee5feed"],
  [1_024, "f4cd1641040a17288bb6104d9e66bdb5"],
  [1_025, "170a888db01c00d8fc3e5d8d84de5838"],
  [3_000, "d0e59a0c7b893c3b8d6a9bddbd64e631"],
  [200_000, "1784b150454ef4cf6780ceb94af0386f"],
  [1_050_000, "0fca5c751677ecbc2dcfe80ea75ace32"],
])("gives a file of %i bytes the id that other devices give it", async (size, id) => {
  // The shifted term keeps the bytes from repeating every 256: byte 0 is 0, but byte 256 is 7,936
  // + 1 modulo 256, which is 1. Otherwise, reading from a wrong multiple of 256 could go
  // unnoticed.
  await files.write(
    bookPath(book("8")),
    Uint8Array.from({ length: size }, (_, at) => (31 * at + (at >> 8)) % 256),
  );
  expect(await getBookPartialMd5(book("8"))).toBe(id);
});
