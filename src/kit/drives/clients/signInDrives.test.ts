/*
 * Runs the shared cloud contract for one service after another and adds cases for what is special
 * to each, such as uploads in pieces, folders of one name or content that need not travel. A case
 * gets the drive under test and the cloud behind it, prepares one side, acts through the drive and
 * checks the other side. Where traffic matters, `watch` is called before the operation, and the
 * function it returns then gives the requests that contain a text. The hooks in `cloud.faults` and
 * `cloud.declines` let a case step in while a request is handled.
 */
import { expect, onTestFinished, vi } from "vitest";
import { cacheDirectory, files } from "@/device/storage/files";
import {
  browsing,
  declining,
  describeCloudContract,
  expectDownload,
  watch,
} from "../../../../test/drives/cloudContract";
import { bytes, expectSame, readLocal, upload } from "../../../../test/drives/contract";

const MIB = 2 ** 20;

describeCloudContract("dropbox", {
  "a book that is too large for one request goes up in pieces": async ({ drive, cloud }) => {
    const content = bytes(151 * MIB);
    expect(await upload(drive, "book", "large.cbz", content)).toBe(true);
    // The whole content is compared, so a piece that is missing, doubled or out of order fails the
    // case.
    expectSame(await cloud.read("book/large.cbz"), content);
  },
});

describeCloudContract("microsoft", {
  "60 MiB go up in fragments": async ({ drive, cloud }) => {
    const content = bytes(60 * MIB);
    expect(await upload(drive, "book", "large.pdf", content)).toBe(true);
    expectSame(await cloud.read("book/large.pdf"), content);
  },

  "a file comes down in ranges, which leave nothing behind": async (setting) => {
    const content = bytes(12_000_000);
    await setting.cloud.write("book/ranges.pdf", content);
    const asked = watch(setting.cloud);
    await expectDownload(setting, "book", "ranges.pdf", content);
    // If the ranges are of equal size, three requests for 12,000,000 bytes mean at least 4,000,000
    // and less than 6,000,000 bytes each. Another range size in the client can change this count.
    expect(asked("/content")).toHaveLength(3);
    expect(await files.list(files.join(cacheDirectory, "temp"))).toEqual([]);
  },

  "a file that grows after its size was asked for does not come in part": async (setting) => {
    const { cloud } = setting;
    const longer = bytes(200);
    await cloud.write("config/grown.db", bytes(100));
    // The file has 100 bytes when its size is asked for and 200 once its content is requested. A
    // later request writes the same 200 bytes again, so a second attempt meets a file that no
    // longer changes.
    cloud.faults.fault = ({ path }) =>
      void (path.endsWith("/content") && cloud.write("config/grown.db", longer));
    await expectDownload(setting, "config", "grown.db", longer);
  },
});

describeCloudContract("microsoft_exp", browsing);

describeCloudContract("google", {
  "folders of one name are one": async (setting) => {
    const { drive, cloud } = setting;
    // Two devices have each begun a library, and one of them its covers twice.
    const folders = [cloud.put(`${cloud.base}/twin`), cloud.add(cloud.add(cloud.root, cloud.base), "twin")];
    // The third folder stands beside the second: there is now one `twin` under the first base
    // folder and two under the second.
    folders.push(cloud.add(folders[1]?.parent, "twin"));
    // The sizes differ, so that a listed size tells which copy was chosen.
    const [older, newer, newest] = [bytes(50), bytes(60), bytes(70)];
    for (const [at, folder] of folders.entries()) cloud.add(folder, `${at}.epub`, bytes());
    // `2 - at` puts `older` into the last folder and `newer` into the middle one. Taking the copy
    // from the first or the last folder would therefore give a wrong result.
    for (const [at, content] of [older, newer].entries()) cloud.add(folders[2 - at], "both.epub", content);
    expect((await drive.listFileInfos("twin")).sort((a, b) => (a.name < b.name ? -1 : 1))).toMatchObject([
      { name: "0.epub" },
      { name: "1.epub" },
      { name: "2.epub" },
      { name: "both.epub", size: 60 },
    ]);
    await expectDownload(setting, "twin", "both.epub", newer);
    expect(await upload(drive, "twin", "both.epub", newest)).toBe(true);
    // The new content ends up in the first folder, and the copies in the other two are gone. One
    // left behind would be a second file of the same name.
    expect(folders.map((folder) => cloud.child(folder, "both.epub")?.bytes)).toEqual([
      newest,
      undefined,
      undefined,
    ]);
    // This file is only in the third folder, so deleting has to look beyond the first.
    expect(await drive.deleteFile("2.epub", "twin")).toBe(true);
    expect(cloud.child(folders[2], "2.epub")).toBeUndefined();
    // What the other cases look into is one again.
    for (const folder of folders) cloud.remove(folder);
    cloud.remove(folders[1]?.parent);
  },

  "files and folders in the trash do not count": async ({ drive, cloud }) => {
    const trashed = Object.assign(cloud.put("VeldoReader/bin/a.epub", bytes()), { isTrashed: true });
    expect(await drive.listFiles("bin")).toEqual([]);
    // In the first round only the file is in the trash, and the upload can use its folder. In the
    // second the folder is there too, so the upload needs a new one.
    for (const item of [trashed, trashed.parent]) {
      Object.assign(item ?? {}, { isTrashed: true });
      const content = bytes();
      expect(await drive.runBatch(() => upload(drive, "bin", "a.epub", content))).toBe(true);
      expectSame(await cloud.read("bin/a.epub"), content);
    }
  },
});

describeCloudContract("google_exp", {
  "asks for the whole drive": async ({ drive }) => {
    // The address has a `?` and an `&` of its own. Unless they are escaped, `b` becomes a
    // parameter of the sign-in address and `redirect_uri` is cut short.
    const { searchParams } = new URL(await drive.getAuthUrl("https://example.org/?a&b"));
    expect(searchParams.get("scope")).toBe("https://www.googleapis.com/auth/drive");
    expect(searchParams.get("redirect_uri")).toBe("https://example.org/?a&b");
  },
});

describeCloudContract("boxnet", browsing);

describeCloudContract("pcloud", declining);

describeCloudContract("yandex", {
  ...browsing,
  "a folder that was removed meanwhile is made again": async ({ drive, cloud }) => {
    expect(await upload(drive, "gone", "a.epub", bytes())).toBe(true);
    // The removal goes past the drive, so whatever it remembers of the folder from the first
    // upload is out of date.
    cloud.remove(cloud.find("VeldoReader/gone"));
    expect(await upload(drive, "gone", "a.epub", bytes())).toBe(true);
  },
});

describeCloudContract("adrive", {
  ...browsing,
  "content that the service knows does not travel": async (setting) => {
    const content = bytes(12 * MIB);
    setting.cloud.put("elsewhere.pdf", content);
    const asked = watch(setting.cloud);
    expect(await upload(setting.drive, "book", "known.pdf", content)).toBe(true);
    expect(asked("PUT")).toEqual([]);
    await expectDownload(setting, "book", "known.pdf", content);
  },

  "a download with another digest does not count": async ({ drive, cloud }) => {
    await cloud.write("book/changed.epub", bytes());
    // Each GET is met with new content, so trying again cannot bring a file that fits the digest
    // either. This relies on `bytes()` giving different content at each call.
    cloud.faults.fault = ({ method }) => void (method === "GET" && cloud.write("book/changed.epub", bytes()));
    expect(await drive.downloadFile("changed.epub", "changed.epub", "book")).toBe(false);
    expect(await readLocal("book", "changed.epub")).toBeUndefined();
  },

  "blocked files are not listed": async ({ drive, cloud }) => {
    for (const name of ["blocked.epub", "free.epub"]) await cloud.write(`mixed/${name}`, bytes());
    expect(await drive.listFiles("mixed")).toEqual(["free.epub"]);
  },
});

describeCloudContract("dubox", {
  ...browsing,
  ...declining,
  "content that the service knows does not travel": async (setting) => {
    // With blocks of 4 MiB, as in the next case, 100 bytes are a single block and 5 MiB are two.
    for (const size of [100, 5 * MIB]) {
      const content = bytes(size);
      setting.cloud.put("elsewhere.pdf", content);
      const asked = watch(setting.cloud);
      expect(await upload(setting.drive, "book", "known.pdf", content)).toBe(true);
      expect(asked("superfile2")).toEqual([]);
      await expectDownload(setting, "book", "known.pdf", content);
    }
  },

  "only the blocks that the service lacks travel": async ({ drive, cloud }) => {
    const middle = bytes(4 * MIB);
    expect(await upload(drive, "book", "middle.pdf", middle)).toBe(true);
    // Block 0 is new, block 1 is the file uploaded before, and block 2 is a new rest of 1,000
    // bytes.
    const content = Buffer.concat([bytes(4 * MIB), middle, bytes(1_000)]);
    const asked = watch(cloud);
    for (const name of ["blocks.pdf", "again.pdf"]) {
      expect(await upload(drive, "book", name, content)).toBe(true);
      expectSame(await cloud.read(`book/${name}`), content);
    }
    // Both uploads together send blocks 0 and 2 once: the second file consists of blocks the
    // service has by then. The split takes all that follows `partseq=`, so this must be the last
    // parameter.
    expect(asked("superfile2").map((request) => request.split("partseq=")[1])).toEqual(["0", "2"]);
  },
});

describeCloudContract("yiyiwu", {
  ...browsing,
  ...declining,
  "content that the service knows is proved, and does not travel": async ({ drive, cloud }) => {
    const content = bytes(200_000);
    cloud.put("elsewhere.pdf", content);
    const asked = watch(cloud);
    expect(await upload(drive, "book", "known.pdf", content)).toBe(true);
    expectSame(await cloud.read("book/known.pdf"), content);
    // The client asks for a token just before it posts content, so no such request means that
    // nothing was posted.
    expect(asked("get_token")).toEqual([]);
  },

  "a file goes up when this device's clock is slow": async ({ drive, cloud }) => {
    // Only `Date` is replaced, so timers run on as usual. A form that expires one hour after this
    // clock's time would have been out of date for four hours.
    vi.useFakeTimers({ toFake: ["Date"], now: Date.now() - 5 * 3_600_000 });
    onTestFinished(() => void vi.useRealTimers());
    const content = bytes();
    expect(await upload(drive, "book", "late.epub", content)).toBe(true);
    expectSame(await cloud.read("book/late.epub"), content);
  },

  "a look-up that is turned down makes no second file": async ({ drive, cloud }) => {
    await cloud.write("busy/a.db", bytes());
    // Only the look-up of the file is declined, since the one for its folder does not contain
    // `a.db`. The client then finds the name in the folder's listing and gives up instead of
    // uploading.
    cloud.declines = ({ route, body }) => route.endsWith("get_info") && body.includes("a.db");
    expect(await upload(drive, "busy", "a.db", bytes())).toBe(false);
    expect(await drive.listFiles("busy")).toEqual(["a.db"]);
  },
});
