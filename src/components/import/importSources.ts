// The sources from which books can be imported. Each produces a list of files for the add-book sheet.

import { type GivenFile, pickFiles } from "@/device/exchange/givenFiles";
import { files } from "@/device/storage/files";
import { i18n } from "@/locales/i18n";
import { importProblem } from "@/services/import/bookImport";
import { depthSearchDirSAF, isNamedLikeBook } from "@/services/import/folderScan";
import { getFileExtension, getParserRegex } from "@/services/import/importDetection";
import { folderOfCopy } from "@/services/import/temporaryCopies";
import { navigation } from "@/services/navigation";
import { toast } from "@/services/toast";
import { type AddBookConfig, useManagerStore } from "@/stores/managerStore";
import { announceImport } from "@/stores/waitingImports";
import { isFormOpen } from "../sheets/openSheets";
import { openWhenFree } from "../sheets/sheetRequests";
import { chooseFolder } from "./chooseFolder";

/**
 * Sources that have a screen of their own. "local" and "folder" are missing because startImport
 * opens a picker for them.
 */
const screens: Record<string, string> = {
  cloud: "/import-cloud",
  wifi: "/wifi-transfer",
  opds: "/opds-list",
  "auto-import": "/auto-import",
  scan: "/scan-book",
};

/**
 * An unknown source does nothing.
 */
export function startImport(source: string): void {
  const screen = screens[source];
  if (source === "local") void selectLocalBook();
  else if (source === "folder") void handlePickDirectory();
  else if (screen) navigation.push(screen);
}

/**
 * Stays true until the chosen files have been read, not just until the picker closes, so a second
 * tap in the meantime is ignored.
 */
let isPicking = false;

async function selectLocalBook(): Promise<void> {
  if (isPicking) return;
  isPicking = true;
  try {
    await importGivenFiles(await pickFiles());
  } catch (error) {
    console.error("Error picking document:", error);
  } finally {
    isPicking = false;
  }
}

export function importGivenFiles(given: readonly GivenFile[]): Promise<void> {
  return announceImport(() => importAll(given));
}

async function importAll(given: readonly GivenFile[]): Promise<void> {
  // Files chosen singly are kept whatever their name; from a folder only those named like books
  // are taken.
  const chosen = given.filter(({ name, isFromFolder }) => !isFromFolder || isNamedLikeBook(name));
  const found = chosen.map((file) => ({
    name: file.name,
    mimeType: file.mimeType,
    // Copying starts only when readFiles gets to the file, so few copies run at once and a failed
    // one costs only that file.
    locate: () => file.copyInto(folderOfCopy()),
  }));
  // An empty list, as when nothing was picked, ends without a message.
  if (chosen.length > 0) await importFoundFiles(found);
  else if (given.length > 0) complainOfEmptyFolder();
}

async function handlePickDirectory(): Promise<void> {
  const folder = await chooseFolder();
  if (!folder) return;
  try {
    const paths = await depthSearchDirSAF(folder.uri);
    const found = paths.map((path) => ({
      name: decodeURIComponent(path).split("/").at(-1) ?? "",
      // Files of a scanned folder are read where they are, without a copy.
      locate: async () => path,
    }));
    if (paths.length === 0) complainOfEmptyFolder();
    else await importFoundFiles(found);
  } catch (error) {
    console.error("handlePickDirectory error", error);
    toast.error(i18n.t("Failed to read folder"));
  }
}

function complainOfEmptyFolder(): void {
  toast.error(i18n.t("No supported books found"), { id: "importFolder" });
}

/** Opens the add-book sheet. If the user is filling in a form, it waits until the form is closed. */
export function openAddBookSheet(requests: readonly AddBookConfig[]): void {
  // Sets both values in one step, so the sheet never appears with the files of an earlier import.
  const open = () => useManagerStore.setState({ addBookConfigs: requests, currentSheet: "addLocalSheet" });
  if (isFormOpen()) openWhenFree(open);
  else open();
}

/** Returns whether any of the files could be read. */
export async function importFoundFiles(found: readonly FoundFile[]): Promise<boolean> {
  const requests = await readFiles(found);
  // If no file was readable, the sheet stays closed; readFiles has already reported the failures.
  if (requests.length > 0) openAddBookSheet(requests);
  return requests.length > 0;
}

export interface FoundFile {
  name: string;
  mimeType?: string;
  /** Returns a path from which the app can read the file. */
  locate: () => Promise<string>;
}

/**
 * Reads a few files at a time, because each is read completely for its MD5. Unreadable files are reported and skipped.
 */
async function readFiles(found: readonly FoundFile[]): Promise<AddBookConfig[]> {
  const id = "readFiles";
  let done = 0;
  // The first tick comes after 500 ms, so quick reads show no progress. The shared id lets later
  // ticks update the same toast and dismiss remove it.
  const progress = setInterval(
    () => toast.loading(`${i18n.t("Loading files...")} (${done}/${found.length})`, { id }),
    500,
  );
  const requests: (AddBookConfig | null)[] = [];
  const waiting = [...found.entries()];
  const work = async () => {
    // shift takes an entry without awaiting, so no two workers get the same file.
    for (let next = waiting.shift(); next; next = waiting.shift()) {
      const [place, file] = next;
      // Results go to the file's original place, which keeps the given order whichever worker
      // finishes first. Catching here lets the worker go on; a rejection would also skip stopping
      // the timer below.
      requests[place] = await requestOf(file).catch((error) => {
        console.error("buildBookConfigs error", error);
        toast.error(`${i18n.t(importProblem(error))}: ${file.name}`);
        return null;
      });
      done += 1;
    }
  };
  // Four workers share the list: of ten files, 0 to 3 start at once, and whichever worker is free
  // first takes 4.
  await Promise.all([work(), work(), work(), work()]);
  clearInterval(progress);
  toast.dismiss(id);
  return requests.filter((request) => request !== null);
}

async function requestOf({ name, mimeType = "", locate }: FoundFile): Promise<AddBookConfig> {
  const path = await locate();
  const { exists, md5 = "", size } = await files.info(path, { md5: true });
  // A missing file is reported through `exists`; throwing turns it into a failure that readFiles
  // reports and skips.
  if (!exists) throw new Error("There is no such file");
  const extension = await getFileExtension(name, path, mimeType);
  return { bookName: name, extension, md5, size, path, parserRegex: getParserRegex(extension) };
}
