// Downloads books that are only on the drive when they are opened, one at a time, and reports the progress.

import type { Book } from "@/kit/records/records";
import { ConfigService } from "@/kit/settings/configService";
import { createQueue } from "@/kit/util/serialQueue";
import { i18n } from "@/locales/i18n";
import { sourceLabel } from "@/services/sync/sourceLabel";
import { failureText } from "../sync/syncFailure";
import { SyncService } from "../sync/syncService";
import { toast } from "../toast";
import { TokenService } from "../tokenService";
import { BookUtil } from "./bookUtil";
import { CoverUtil } from "./coverUtil";
import { hasDataSource } from "./libraryFolders";

/** Called with 0 at the start, then with fractions of 1, and with null at the end. */
type OnDownloadProgress = (progress: number | null) => void;

interface DownloadRequest {
  book: Book;
  defaultSyncOption: string;
  fetchCover: () => Promise<unknown>;
  onDownloadProgress: OnDownloadProgress;
  resolve: (isDownloaded: boolean) => void;
}

/** The toast id: each new message about a download replaces the previous one. */
const id = "offline-book";
const queue: DownloadRequest[] = [];
/** Requests in progress by book key, so that a repeated request shares the first one's result. */
const pendingRequests = new Map<string, Promise<boolean>>();
/**
 * Checks for local files one at a time. Otherwise the order of the downloads would depend on which check finishes
 * first.
 */
const inTurn = createQueue();
let isRunning = false;

/** Downloads a book if its file is not on the device. Returns whether the file is there. */
export function handlePrepareBook(
  book: Book,
  defaultSyncOption: string,
  fetchCover: () => Promise<unknown>,
  onDownloadProgress: OnDownloadProgress,
): Promise<boolean> {
  const known = pendingRequests.get(book.key);
  if (known) return known;
  const prepared = inTurn(() => BookUtil.isBookOffline(book))
    .then((isHere) => isHere || enqueue({ book, defaultSyncOption, fetchCover, onDownloadProgress }))
    .finally(() => pendingRequests.delete(book.key));
  pendingRequests.set(book.key, prepared);
  return prepared;
}

function enqueue(request: Omit<DownloadRequest, "resolve">): Promise<boolean> {
  return new Promise((resolve) => {
    queue.push({ ...request, resolve });
    void processDownloadQueue();
  });
}

export async function processDownloadQueue(): Promise<void> {
  if (isRunning) return;
  const request = queue.shift();
  if (!request) return;
  isRunning = true;
  const isDownloaded = await download(request).catch((error) => {
    console.error(error);
    void handleOfflneResult(false);
    return false;
  });
  isRunning = false;
  request.resolve(isDownloaded);
  void processDownloadQueue();
}

/** Returns false if there is nothing to download; the user has been told why. */
async function download(request: DownloadRequest): Promise<boolean> {
  const { book, defaultSyncOption, fetchCover, onDownloadProgress } = request;
  if (!hasDataSource()) {
    toast.plain(i18n.t("Please add data source in the setting"), { id });
    return false;
  }
  onDownloadProgress(0);
  try {
    if (!(await BookUtil.isBookExistInCloud(book.key, book.format))) {
      toast.error(notInCloud(defaultSyncOption), { id, duration: 4_000 });
      return false;
    }
    const progress = showDownloadProgress(defaultSyncOption, "cloud", book.size, onDownloadProgress);
    const isDownloaded = await BookUtil.offlineBook(book.key, book.format, book.size).finally(() =>
      clearInterval(progress),
    );
    if (!isDownloaded) throw new Error("The book's file did not arrive");
    // The sync does not download covers from this drive.
    if (defaultSyncOption === "adrive") await downloadCovers(book.key, fetchCover);
    return true;
  } finally {
    onDownloadProgress(null);
  }
}

function notInCloud(source: string): string {
  const advice = i18n.t("Please check the book folder in the data source");
  return `${i18n.t("Book not exist in the cloud")} (${sourceLabel(source)})\n${advice}`;
}

async function downloadCovers(bookKey: string, fetchCover: () => Promise<unknown>): Promise<void> {
  for (const name of await CoverUtil.getCloudCoverList()) {
    if (!name.startsWith(`${bookKey}.`)) continue;
    await CoverUtil.downloadCover(name);
    await fetchCover();
  }
}

/**
 * Reports the progress of a running download every half second, until the caller clears the returned timer. If `mode`
 * is "cloud", the book comes from the library's drive, otherwise from the drive that the user is browsing.
 */
export function showDownloadProgress(
  source: string,
  mode: string,
  size: number,
  onProgress: (progress: number) => void,
): ReturnType<typeof setInterval> {
  if (!size) {
    return setTimeout(() => console.warn("Book size is 0, skipping download progress."), 1_000);
  }
  let readSize = () => 0;
  const drive = mode === "cloud" ? SyncService.getSyncUtil() : SyncService.getPickerUtil(source);
  drive.then(
    (found) => {
      readSize = () => found.getDownloadedSize();
    },
    (error) => {
      readSize = () => {
        throw error;
      };
    },
  );
  let isMoving = false;
  // The callback is synchronous, so it cannot report progress after the timer is cleared.
  const timer = setInterval(() => {
    try {
      const done = readSize();
      // The first value may still be the size of the previous download.
      if (isMoving || done === 0) onProgress(done / size);
      isMoving ||= done > 0;
    } catch (error) {
      console.error("Error getting downloaded size:", error);
      clearInterval(timer);
      onProgress(0);
    }
  }, 500);
  return timer;
}

/** Shows the result of a download that the user has started directly, with the reason of a failed one. */
export async function handleOfflneResult(isDownloaded: boolean): Promise<void> {
  if (isDownloaded) {
    toast.success(i18n.t("Download successful"), { id });
    return;
  }
  if (ConfigService.getItem("defaultSyncOption") === "adrive") {
    const text =
      "Aliyun Drive imposes strict limits on concurrent downloads. It is recommended that you wait 10 seconds before attempting to download again.";
    toast.error(i18n.t(text), { id });
    return;
  }
  const { type, lastFailure } = await SyncService.getSyncUtil();
  // The account server has not decrypted the drive's credential, and that has been shown.
  if (!type && (await TokenService.getToken("is_authed")) === "yes") return toast.dismiss(id);
  toast.error(lastFailure ? failureText(lastFailure) : i18n.t("Download failed"), { id, duration: 6_000 });
}
