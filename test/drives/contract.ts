// Test cases that every kind of drive has to pass, through `SyncUtil`, as the app uses it.

import { randomBytes } from "node:crypto";
import { afterAll, beforeAll, beforeEach, describe, expect, test, vi } from "vitest";
import { documentDirectory, files } from "@/device/storage/files";
import { type DriveType, driveKinds } from "@/kit/drives/driveKinds";
import { type DriveOptions, SyncUtil } from "@/kit/drives/syncUtil";
import { programOf } from "../../scripts/debianPackages.mjs";
import type { DriveServer } from "../servers/driveServer";
import { driveServers } from "../servers/driveServers";
import { FILE_SIZE } from "../servers/frame";

/**
 * `drive` is new for each case, but `server` is shared by all cases of a drive type. Files written
 * by one case are still there in the next, which is why many cases filter listings or use names of
 * their own.
 */
export interface DriveCase {
  server: DriveServer;
  drive: SyncUtil;
  /** Creates another `SyncUtil`, as on another device. It is closed after the test. */
  connect: (record?: DriveServer["record"], options?: DriveOptions) => SyncUtil;
}

const pathOf = (folder: string, name: string) => files.join(documentDirectory, folder, name);
/**
 * Random content makes two files of the same size differ, so an old version cannot pass for a new
 * one.
 */
export const bytes = (size = 100) => Buffer.from(randomBytes(size));

export const writeLocal = (folder: string, name: string, content: Buffer) =>
  files.write(pathOf(folder, name), new Uint8Array(content));

/**
 * Gives `undefined` for a missing file, so that a case can tell it from an empty one.
 */
export async function readLocal(folder: string, name: string): Promise<Buffer | undefined> {
  const path = pathOf(folder, name);
  return (await files.info(path)).exists ? Buffer.from(await files.readBytes(path)) : undefined;
}

/** Compares files without printing their bytes on failure. */
export const expectSame = (found: Buffer | undefined, wanted: Buffer) =>
  expect(found?.equals(wanted), `${found?.length} bytes in the place of ${wanted.length}`).toBe(true);

/**
 * Writes the local file first and leaves it there, whatever comes of the upload. Some cases rely
 * on this and later call `uploadFile` alone to try again.
 */
export async function upload(
  drive: SyncUtil,
  folder: string,
  name: string,
  content: Buffer,
): Promise<boolean> {
  await writeLocal(folder, name, content);
  return drive.uploadFile(name, name, folder);
}

const cases = {
  "a missing folder is listed as empty": async ({ drive }) => {
    expect(await drive.listFiles("font")).toEqual([]);
  },

  "concurrent uploads create a missing folder only once": async ({ drive, server, connect }) => {
    const covers = ["1.png", "2.png", "3.png", "4.png"].map((name) => ({ name, content: bytes() }));
    // All four uploads start before any has finished, so each of them may find the folder missing.
    const results = await Promise.all(
      covers.map(({ name, content }) => upload(drive, "cover", name, content)),
    );
    expect(results).toEqual([true, true, true, true]);
    for (const { name, content } of covers) expectSame(await server.read(`cover/${name}`), content);
    // A new drive has no cached folder. If the uploads had created several folders, the covers
    // would be spread over them and some would be missing from this list.
    expect((await connect().listFiles("cover")).sort()).toEqual(covers.map(({ name }) => name));
  },

  "lists names, sizes and kinds": async ({ drive, server }) => {
    await server.write("listed/a.epub", bytes(1_234));
    await server.write("listed/below/b.epub", bytes());
    // The order of a listing is not part of the contract, so the entries are sorted before they
    // are compared.
    const entries = (await drive.listFileInfos("listed")).sort((a, b) => (a.name < b.name ? -1 : 1));
    expect(entries).toMatchObject([
      { name: "a.epub", size: 1_234, type: "file" },
      { name: "below", type: "folder" },
    ]);
  },

  "a file is uploaded and downloaded unchanged": async ({ drive, server, connect }) => {
    // The odd size is no multiple of any even block size, so a transfer in such blocks ends with a
    // short one.
    const content = bytes(700_001);
    expect(await upload(drive, "book", "10.epub", content)).toBe(true);
    expectSame(await server.read("book/10.epub"), content);
    const other = connect();
    expect(await other.downloadFile("10.epub", "copy.epub", "book")).toBe(true);
    expectSame(await readLocal("book", "copy.epub"), content);
  },

  "an upload replaces the file of the same name, and another device's next sync sees it": async ({
    drive,
    connect,
  }) => {
    // This device is connected before the first upload and kept for both rounds, so what it has
    // learnt about the first version must not hide the second.
    const other = connect();
    // The second version is shorter. If it were merely written over the first, 300 old bytes would
    // remain at the end.
    for (const content of [bytes(500), bytes(200)]) {
      expect(await upload(drive, "config", "sync.json", content)).toBe(true);
      expect(await other.runBatch(() => other.downloadFile("sync.json", "temp.json", "config"))).toBe(true);
      expectSame(await readLocal("config", "temp.json"), content);
    }
    expect((await drive.listFiles("config")).filter((name) => name.includes("sync"))).toEqual(["sync.json"]);
  },

  "deletes that file only": async ({ drive, server }) => {
    // The second name begins with the first, so a deletion that matches by prefix would take both
    // files.
    for (const name of ["20.epub", "20.epub.bak"]) await server.write(`book/${name}`, bytes());
    expect(await drive.deleteFile("20.epub", "book")).toBe(true);
    expect((await drive.listFiles("book")).filter((name) => name.startsWith("20."))).toEqual(["20.epub.bak"]);
  },

  "unusual file names": async ({ drive, server }) => {
    // The names contain characters with a meaning in URLs, shells or queries, a literal `%20` that
    // must not be decoded, characters beyond ASCII, and a leading hyphen that a command could take
    // for an option.
    for (const name of ["a b+c&d=e#f%20g.epub", "l'été (1); $x [2], ~!@.epub", "书 📚.epub", "-r.epub"]) {
      const content = bytes();
      expect(await upload(drive, "odd", name, content), name).toBe(true);
      expectSame(await server.read(`odd/${name}`), content);
      // Exactly one name is expected, which holds only because each round deletes its file at the
      // end.
      expect(await drive.listFiles("odd")).toEqual([name]);
      expect(await drive.downloadFile(name, "copy", "odd"), name).toBe(true);
      expectSame(await readLocal("odd", "copy"), content);
      expect(await drive.deleteFile(name, "odd"), name).toBe(true);
    }
  },

  "downloading a missing file fails and leaves no file": async ({ drive }) => {
    expect(await drive.downloadFile("30.epub", "30.epub", "book")).toBe(false);
    expect(await drive.deleteFile("30.epub", "book")).toBe(false);
    // Covers are downloaded without checking first whether they exist.
    expect(await drive.downloadFile("30.png", "30.png", "cover")).toBe(false);
    expect([await readLocal("book", "30.epub"), await readLocal("cover", "30.png")]).toEqual([
      undefined,
      undefined,
    ]);
  },

  "a rejected login is not taken for an empty drive": async ({ drive, server, connect }) => {
    // Cached state of a successful login must not be used for the wrong credentials.
    await drive.listFiles("book");
    const refused = connect(server.refusedRecord);
    // A listing throws, while an upload returns `false` and leaves the reason in `lastFailure`.
    await expect(refused.listFiles("book")).rejects.toMatchObject({ trouble: "refused" });
    expect(await upload(refused, "book", "40.epub", bytes())).toBe(false);
    expect(refused.lastFailure?.trouble).toBe("refused");
    expect(await server.read("book/40.epub")).toBeUndefined();
  },

  "a failing server is not taken for an empty drive, and the next attempt works": async ({
    drive,
    server,
  }) => {
    await server.write("book/50.epub", bytes());
    server.faults.fault = () => "fail";
    await expect(drive.listFiles("book")).rejects.toThrow();
    server.faults.fault = () => undefined;
    // The same drive is used again, so the failed listing must not have been remembered as a
    // result.
    expect(await drive.listFiles("book")).toContain("50.epub");
  },

  "a request that the server has rate-limited is repeated": async ({ server, drive }) => {
    await server.write("book/55.epub", bytes());
    // Requests 1, 2 and 4 are turned away. The first request thus succeeds at its third attempt,
    // and a listing that needs another one is interrupted once more.
    let count = 0;
    // Fails in the middle of a listing, if it takes several requests.
    server.faults.fault = () => ([1, 2, 4].includes(++count) ? "busy" : undefined);
    expect(await drive.listFiles("book")).toContain("55.epub");
    expect(count).toBeGreaterThan(2);
    // Now no attempt gets through, so repeating has to end at some point, with the reason kept in
    // the error.
    server.faults.fault = () => "busy";
    const listing = drive.runBatch(() => drive.listFiles("book"));
    await expect(listing).rejects.toMatchObject({ trouble: "busy" });
  },

  "a request without a reply times out": async ({ server, connect }) => {
    server.faults.fault = () => "hang";
    // This `patience` replaces the value of 10 that `connect` sets by default.
    await expect(connect(server.record, { patience: 0.002 }).listFiles("book")).rejects.toThrow();
  },

  "an interrupted download keeps the old local file": async ({ drive, server }) => {
    const [old, content] = [bytes(), bytes(8 * FILE_SIZE)];
    await server.write("book/60.epub", content);
    await writeLocal("book", "60.epub", old);
    server.faults.fault = () => "cutFile";
    expect(await drive.downloadFile("60.epub", "60.epub", "book")).toBe(false);
    // A download written straight over the local file would have destroyed the old content by the
    // time it was cut off.
    expectSame(await readLocal("book", "60.epub"), old);
    server.faults.fault = () => undefined;
    expect(await drive.downloadFile("60.epub", "60.epub", "book")).toBe(true);
    expectSame(await readLocal("book", "60.epub"), content);
  },

  "an interrupted upload is reported as a failure": async ({ drive, server }) => {
    const content = bytes(8 * FILE_SIZE);
    server.faults.fault = () => "cutFile";
    expect(await upload(drive, "book", "70.epub", content)).toBe(false);
    server.faults.fault = () => undefined;
    // `upload` has already written the local file, so only the transfer is repeated.
    expect(await drive.uploadFile("70.epub", "70.epub", "book")).toBe(true);
    expectSame(await server.read("book/70.epub"), content);
  },

  "an interrupted upload keeps the old file on the drive": async ({ drive, server }) => {
    const old = bytes();
    await server.write("config/notes.db", old);
    server.faults.fault = () => "cutFile";
    expect(await upload(drive, "config", "notes.db", bytes(8 * FILE_SIZE))).toBe(false);
    // Read directly from the server, as the fault is still set for the drive's own requests.
    expectSame(await server.read("config/notes.db"), old);
  },

  "after a failure, the rest of the batch is skipped, but not later requests": async ({ drive, server }) => {
    await drive.runBatch(async () => {
      server.faults.fault = () => "fail";
      expect(await upload(drive, "book", "80.epub", bytes())).toBe(false);
      expect(drive.getStats().hasFailedTasks).toBe(true);
      server.faults.fault = () => undefined;
      // The server works again by now, so this upload fails only because the batch has already had
      // a failure.
      expect(await upload(drive, "book", "81.epub", bytes())).toBe(false);
    });
    expect(await server.read("book/81.epub")).toBeUndefined();
    // Outside the batch the same file goes through. Its local copy exists because `upload` wrote
    // it before the drive skipped the transfer.
    expect(await drive.uploadFile("81.epub", "81.epub", "book")).toBe(true);
  },

  "works again after its connections were closed": async ({ drive }) => {
    await drive.listFiles("book");
    // The drive is closed once more when the test finishes, so closing it repeatedly has to work.
    await drive.closeClients();
    expect(await upload(drive, "book", "90.epub", bytes())).toBe(true);
  },
} satisfies Record<string, (setting: DriveCase) => Promise<void>>;

export interface ContractOptions {
  /** Test cases that do not apply to this drive, with the reason. */
  except?: Partial<Record<keyof typeof cases, string>>;
  /** Additional test cases for this drive. They run last, on the same server. */
  more?: Record<string, (setting: DriveCase) => Promise<void>>;
}

export function describeDriveContract(
  type: DriveType,
  { except = {}, more = {} }: ContractOptions = {},
): void {
  // Both tables are checked while the tests are being collected, so a drive type without an entry
  // stops the run instead of being left out silently.
  const kind = driveServers[type];
  if (!kind || !driveKinds[type].load)
    throw new Error(`${type} lacks its client or its server in the tables`);

  // A server that needs a program is skipped where `programOf` does not find it. One without
  // `needs` always runs.
  describe.skipIf(kind.needs && !programOf(kind.needs))(type, () => {
    let server: DriveServer;
    beforeAll(async () => {
      server = await kind.start();
    });
    // If the start has failed, `server` is still unset, and stopping it must not hide the first
    // error.
    afterAll(() => server?.stop());
    // Clears the fault that the previous case may have left, and silences the errors that the
    // drives log on purpose. Vitest calls the returned function after each test.
    beforeEach(() => {
      server.faults.fault = () => undefined;
      const log = vi.spyOn(console, "error").mockImplementation(() => {});
      return () => log.mockRestore();
    });

    // Additional cases come last. One with the name of a shared case replaces it and takes its
    // place in the order.
    for (const [name, run] of Object.entries({ ...cases, ...more })) {
      if (name in except) continue;
      test(name, async ({ onTestFinished, onTestFailed }) => {
        // `options` is spread last, so a case can override each default. Without a record, the
        // server's valid login is used.
        const connect: DriveCase["connect"] = (record = server.record, options = {}) => {
          const drive = new SyncUtil(type, record, {
            pace: 0,
            patience: 10,
            reroute: server.reroute,
            ...options,
          });
          onTestFinished(() => drive.closeClients());
          // Written with `console.info`, because `console.error` is mocked during the test.
          onTestFailed(() => console.info("The drive's last failure:", drive.lastFailure));
          return drive;
        };
        await run({ server, drive: connect(), connect });
      });
    }
  });
}
