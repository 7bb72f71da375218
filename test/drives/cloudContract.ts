// Additional test cases for drives that the user signs in to (OAuth).

import { inspect } from "node:util";
import { expect, onTestFinished, vi } from "vitest";
import { cacheDirectory, files } from "@/device/storage/files";
import type { DriveType } from "@/kit/drives/driveKinds";
import { Cloud } from "../servers/clouds/cloud";
import { bytes, type DriveCase, describeDriveContract, expectSame, readLocal, upload } from "./contract";

/**
 * Each case receives the usual setting plus `cloud`, which is the same object as `server`,
 * narrowed to the class whose `isFull` and `declines` it may set.
 */
export type CloudCases = Record<string, (setting: DriveCase & { cloud: Cloud }) => Promise<void>>;

/** Records the requests whose method and path contain a text, from now on. */
export function watch(cloud: Cloud): (part: string) => string[] {
  // Only the position is remembered, and the list is read anew at each call of the result.
  // Requests made after `watch` are therefore found, while those of earlier cases on the same
  // server are left out.
  const before = cloud.faults.requests.length;
  return (part) => cloud.faults.requests.slice(before).filter((request) => request.includes(part));
}

/**
 * Downloads with a newly connected drive, so nothing that the uploading one has cached can answer.
 * The name "copy" keeps the local source of the upload from being read by mistake.
 */
export async function expectDownload({ connect }: DriveCase, folder: string, name: string, content: Buffer) {
  expect(await connect().downloadFile(name, "copy", folder)).toBe(true);
  expectSame(await readLocal(folder, "copy"), content);
}

const cases: CloudCases = {
  "a full drive is reported, and keeps the old file": async ({ drive, cloud }) => {
    const old = bytes();
    await cloud.write("book/full.epub", old);
    cloud.isFull = true;
    expect(await upload(drive, "book", "full.epub", bytes())).toBe(false);
    expect(drive.lastFailure?.trouble).toBe("full");
    expectSame(await cloud.read("book/full.epub"), old);
  },

  "an interrupted replacement leaves a complete file, and the next one leaves no duplicates": async (
    setting,
  ) => {
    const { cloud, connect } = setting;
    // `good` is the number of requests that get through before all others fail. It grows until an
    // upload reports success, so the interruption moves on by one request per round.
    for (let good = 0, isDone = false; !isDone; good++) {
      // Each round has a folder of its own, so that the remains of one interruption cannot
      // influence the next.
      const [old, content, folder] = [bytes(), bytes(), `broken${good}`];
      await cloud.write(`${folder}/a.db`, old);
      let left = good;
      // With `good` = 2, the checks see 2, 1 and 0: two requests pass, and the third and all later
      // ones fail, including repeated attempts.
      cloud.faults.fault = () => (left-- > 0 ? undefined : "fail");
      isDone = await upload(connect(), folder, "a.db", content);
      cloud.faults.fault = () => undefined;
      expect(await connect().downloadFile("a.db", "copy", folder), `after ${good} requests`).toBe(true);
      // After a failed upload, either version is acceptable, because the connection may have
      // broken before or after the replacement. After a successful one, only the new content is.
      expect(isDone ? [content] : [old, content]).toContainEqual(await readLocal(folder, "copy"));

      const last = bytes();
      expect(await upload(connect(), folder, "a.db", last)).toBe(true);
      // Matching an array also compares its length, so a leftover temporary file or a second
      // "a.db" fails here.
      expect(cloud.children(cloud.find(`${cloud.base}/${folder}`))).toMatchObject([
        { name: "a.db", bytes: last },
      ]);
    }
  },

  "a single failure causes no duplicates and no wrongly reported deletion": async ({ cloud, connect }) => {
    // Fails only the request with the index `good`, counted from 0. The returned function tells
    // whether that request was ever made, since `count` exceeds `good` only then.
    const failOnce = (good: number) => {
      let count = 0;
      cloud.faults.fault = () => (count++ === good ? "fail" : undefined);
      return () => count > good;
    };
    // If an upload made three requests, the round with `good` = 3 would end with `count` = 3. Then
    // nothing has failed, and the loop stops.
    for (let good = 0, hasFailed = true; hasFailed; good++) {
      const [content, folder] = [bytes(), `once${good}`];
      const parent = cloud.put(`${cloud.base}/${folder}/a.db`, bytes()).parent;
      const wasMet = failOnce(good);
      expect(await upload(connect(), folder, "a.db", content)).toBe(true);
      hasFailed = wasMet();
      expect(cloud.children(parent)).toMatchObject([{ name: "a.db", bytes: content }]);
      // Starts a new count for the deletion, so that its own requests are counted from 0.
      failOnce(good);
      // The deletion may succeed or fail, but its answer must agree with the drive. The folder is
      // looked at only after the awaited call has ended.
      expect(await connect().deleteFile("a.db", folder)).toBe(cloud.children(parent).length === 0);
      // A folder that was created twice after a failed reply would appear here under the same
      // name.
      expect(cloud.children(parent?.parent).filter(({ name }) => name === folder)).toHaveLength(1);
    }
  },

  "the last of 1,200 files is listed, replaced, fetched and deleted": async (setting) => {
    const { drive, cloud } = setting;
    const folder = cloud.put(`${cloud.base}/long`);
    const names = Array.from({ length: 1_200 }, (_, at) => cloud.add(folder, `${at}.png`, bytes(1)).name);
    // The server is shared with the cases that follow, so the many files are removed even if this
    // case fails.
    onTestFinished(() => cloud.children(folder).forEach((item) => void cloud.remove(item)));
    expect(await drive.listFiles("long")).toEqual(names);
    const content = bytes();
    // The names count from 0, so this is the last file. A client that reads only the first part of
    // a long listing would miss it.
    expect(await upload(drive, "long", "1199.png", content)).toBe(true);
    await expectDownload(setting, "long", "1199.png", content);
    expect(await drive.deleteFile("1199.png", "long")).toBe(true);
    expect(cloud.children(folder)).toHaveLength(1_199);
  },

  "the token stays out of the log": async ({ drive, cloud }) => {
    for (const fault of ["fail", "cut"] as const) {
      cloud.faults.fault = () => fault;
      await upload(drive, "book", "logged.epub", bytes());
      await drive.downloadFile("1.png", "1.png", "cover");
    }
    // The mock is installed before each test by `describeDriveContract`. The greater depth prints
    // nested objects that `inspect` would otherwise shorten to `[Object]`.
    const log = inspect(vi.mocked(console.error).mock.calls, { depth: 6 });
    // Without this check, an empty log would pass the next one.
    expect(log).toContain("Error uploading file:");
    // Finds the token as it is and as it appears in a URL, where a plus sign becomes `%2B`.
    expect(log).not.toMatch(/to(\+|%2B)ken/);
  },
};

/** For drives from which books can be imported. */
export const browsing: CloudCases = {
  "can be browsed from its root folder": async ({ cloud, connect }) => {
    const content = bytes();
    cloud.put("My books/Novels #1/a.epub", content);
    // The empty base folder makes paths start at the root of the drive, where the book was put
    // without `cloud.base`.
    const picker = connect({ ...cloud.record, baseFolder: "" });
    expect(await picker.listFiles("")).toContain("My books");
    const [folder, to] = ["/My books/Novels #1", files.join(cacheDirectory, "picked.epub")];
    expect(await picker.listFiles(folder)).toEqual(["a.epub"]);
    expect(await picker.downloadTo({ name: "a.epub", size: content.length }, folder, to)).toBe(true);
    expectSame(Buffer.from(await files.readBytes(to)), content);
  },
};

/** For drives that report errors in a reply with status 200. */
export const declining: CloudCases = {
  "a rejected call is taken neither for a success nor for an empty folder": async ({ drive, cloud }) => {
    const old = bytes();
    await cloud.write("book/kept.epub", old);
    cloud.declines = () => true;
    await expect(drive.listFiles("book")).rejects.toThrow();
    // Now only calls that change something are declined. Others still work, so the refusal reaches
    // the deletion or upload itself instead of an earlier lookup.
    cloud.declines = ({ route, query }) =>
      /delete|uploadfile|oss\./.test(route) || /filemanager|create/.test(query.method ?? "");
    expect(await drive.deleteFile("kept.epub", "book")).toBe(false);
    expect(await upload(drive, "book", "kept.epub", bytes())).toBe(false);
    expectSame(await cloud.read("book/kept.epub"), old);
  },
};

export function describeCloudContract(type: DriveType, own: CloudCases = {}): void {
  // A case in `own` replaces a shared one of the same name.
  const more = Object.entries({ ...cases, ...own }).map(([name, run]) => [
    name,
    (setting: DriveCase) => {
      const cloud = setting.server;
      if (!(cloud instanceof Cloud)) throw new Error(`${type} is no sign-in drive`);
      // One server serves all cases of a drive, so what an earlier case has set must be undone
      // here. `faults.fault` is reset by `describeDriveContract`.
      cloud.isFull = false;
      cloud.declines = () => false;
      return run({ ...setting, cloud });
    },
  ]);
  describeDriveContract(type, { more: Object.fromEntries(more) });
}
