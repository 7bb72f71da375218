/*
 * Runs book downloads against a test drive and checks their order, the reported progress and the
 * toasts. The queue tests ask for books through `request`, await the answers and then read what
 * was collected in `progress` and in the shared `toasts`. Files, settings and the toast display
 * outlive a test, so the hook before each one resets them.
 */
import { setTimeout } from "node:timers/promises";
import { beforeEach, expect, test, vi } from "vitest";
import { documentDirectory, files } from "@/device/storage/files";
import { DriveError } from "@/kit/drives/driveClient";
import { ConfigService } from "@/kit/settings/configService";
import { connectTestDrive } from "../../../test/testDrive";
import { testBook } from "../../../test/testRecords";
import { setToastDisplay, type Toast } from "../toast";
import { handleOfflneResult, handlePrepareBook, showDownloadProgress } from "./bookDownload";
import { BookUtil } from "./bookUtil";

const toasts: Toast[] = [];
/**
 * Four bytes is the length of "text", so a downloaded file matches its record's size and is simply
 * found by a later request.
 */
const book = (key: string) => testBook({ key, size: 4 });
const fetchCover = vi.fn(async () => {});

/**
 * The array keeps filling while the download runs, so it is complete only once the answer has
 * settled.
 */
function request(key: string, source = "webdav") {
  const progress: (number | null)[] = [];
  const answer = handlePrepareBook(book(key), source, fetchCover, (value) => progress.push(value));
  return { answer, progress };
}

beforeEach(async () => {
  vi.restoreAllMocks();
  toasts.length = 0;
  setToastDisplay({ show: (toast) => toasts.push(toast), hide: () => {} });
  // With "adrive" stored here, `handleOfflneResult` would show its fixed advice and never look at
  // the drive's last failure.
  ConfigService.removeItem("defaultSyncOption");
  // A file left by an earlier test would count as already downloaded, and its book would skip the
  // queue.
  await files.remove(files.join(documentDirectory, "book"));
});

test("books are downloaded in the order of the requests, and each one once despite repeated requests", async () => {
  const drive = connectTestDrive({ "book/1.epub": "text", "book/2.epub": "text" });
  const steps: string[] = [];
  const downloadFile = drive.downloadFile.bind(drive);
  drive.downloadFile = async (name, ...rest) => {
    steps.push(`start ${name}`);
    const isDone = await downloadFile(name, ...rest);
    steps.push(`end ${name}`);
    return isDone;
  };
  // The disk answers more slowly for the book that was requested first.
  const { isBookOffline } = BookUtil;
  // Only the first check is slowed. Checks run in turn, so book 2 waits those 50 ms as well and
  // cannot enter the queue before book 1.
  vi.spyOn(BookUtil, "isBookOffline").mockImplementationOnce((asked) =>
    setTimeout(50).then(() => isBookOffline(asked)),
  );

  const requests = [request("1"), request("2"), request("1")];

  expect(await Promise.all(requests.map(({ answer }) => answer))).toEqual([true, true, true]);
  expect(steps).toEqual(["start 1.epub", "end 1.epub", "start 2.epub", "end 2.epub"]);
  // The transfer ends before the first progress tick at 500 ms, so only the start and the end are
  // reported.
  expect(requests[0]?.progress).toEqual([0, null]);
  const again = request("1");
  expect([await again.answer, again.progress, toasts]).toEqual([true, [], []]);
});

test("a failed download returns false and shows the reason, and the next one starts", async () => {
  const withoutSource = request("1");
  expect([await withoutSource.answer, withoutSource.progress]).toEqual([false, []]);
  const drive = connectTestDrive({ "book/2.epub": "text", "book/3.epub": "text" });
  vi.spyOn(console, "error").mockImplementation(() => {});
  // Book 1 is not on the drive and never reaches `downloadFile`, so this single rejection falls to
  // book 2.
  vi.spyOn(drive, "downloadFile").mockRejectedValueOnce(new Error("The connection broke"));

  const requests = ["1", "2", "3"].map((key) => request(key));

  expect(await Promise.all(requests.map(({ answer }) => answer))).toEqual([false, false, true]);
  expect(requests.map(({ progress }) => progress)).toEqual([
    [0, null],
    [0, null],
    [0, null],
  ]);
  expect(toasts.map(({ id, text }) => [id, text])).toEqual([
    ["offline-book", "Please add data source in the setting"],
    ["offline-book", "Book not exist in the cloud (WebDAV)\nPlease check the book folder in the data source"],
    ["offline-book", "Download failed"],
  ]);
});

test("covers are downloaded with the book from the drive whose covers are not synced", async () => {
  // Covers are matched by the key with its dot, "1.", which keeps 12.png out.
  connectTestDrive({ "book/1.epub": "text", "cover/1.png": "picture", "cover/12.png": "picture" });

  await request("1", "adrive").answer;

  expect(fetchCover).toHaveBeenCalledTimes(1);
  expect((await files.list(files.join(documentDirectory, "cover"))).map(({ name }) => name)).toEqual([
    "1.png",
  ]);
});

test("progress skips the first size above 0, and stops after an error", async () => {
  const drive = connectTestDrive();
  const sizes = [0, 0, 90, 50, 100];
  drive.getDownloadedSize = () => {
    const size = sizes.shift();
    if (size === undefined) throw new Error("The connection broke");
    return size;
  };
  vi.spyOn(console, "error").mockImplementation(() => {});
  vi.useFakeTimers();
  const reported: number[] = [];

  showDownloadProgress("webdav", "cloud", 200, (progress) => reported.push(progress));
  await vi.advanceTimersByTimeAsync(10_000);
  vi.useRealTimers();

  // Of 200 bytes, 0 and 0 are reported, 90 is dropped as the first size above 0, then 50 gives
  // 0.25 and 100 gives 0.5. The sixth tick throws, reports 0 and clears the timer. Ten seconds
  // have room for 20 ticks, so a timer left running would add more zeros.
  expect(reported).toEqual([0, 0, 0.25, 0.5, 0]);
});

test("a toast shows the result of a download, and why it failed", async () => {
  await handleOfflneResult(true);
  const drive = connectTestDrive({});
  await handleOfflneResult(false);
  drive.lastFailure = new DriveError("unreachable", "ECONNREFUSED");
  await handleOfflneResult(false);
  expect(toasts.map(({ kind, text }) => [kind, text])).toEqual([
    ["success", "Download successful"],
    ["error", "Download failed"],
    ["error", expect.stringMatching(/^WebDAV cannot be reached/)],
  ]);
});
