/*
 * Runs the start-up steps for folders, web root and databases on real temporary folders. Each test
 * gets a fresh asset folder and host, then the app modules are loaded; a test puts files in place,
 * calls a step and looks at the disk.
 */
import { existsSync, mkdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { zipSync } from "fflate";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { startApp } from "../../../test/startApp";
import { endTestHost, startTestHost, type TestHost, temporaryFolder } from "../../../test/testHost";

/**
 * Imported only when called, because folderUtil builds its paths while it loads, and the host
 * starts in beforeEach.
 */
const load = async () => ({
  ...(await import("./folderUtil")),
  ...(await import("../records/databaseService")),
  ...(await import("../toast")),
});
let assetFolder: string;
let host: TestHost;
let app: Awaited<ReturnType<typeof load>>;

beforeEach(async () => {
  assetFolder = temporaryFolder();
  mkdirSync(join(assetFolder, "lib"));
  host = await startTestHost(undefined, assetFolder);
  app = await startApp(host, load);
});
afterEach(async () => {
  vi.restoreAllMocks();
  await endTestHost(host);
  rmSync(assetFolder, { recursive: true });
});

const inDocuments = (...names: string[]) => join(host.dataFolder, "documents", ...names);
const page = () => readFileSync(inDocuments("website", "webroot", "page.html"), "utf8");

/**
 * The page's text is the version, so reading the page tells which archive was unpacked last. A
 * given archive replaces the zip, but version.txt still announces the new version.
 */
function ship(version: string, archive?: Uint8Array): void {
  const content = { "webroot/page.html": new TextEncoder().encode(version) };
  writeFileSync(join(assetFolder, "lib", "webroot.zip"), archive ?? zipSync(content));
  writeFileSync(join(assetFolder, "lib", "version.txt"), version);
}

test("the web root is unpacked after an app update, and again after a failure", async () => {
  const errors = vi.spyOn(console, "error").mockImplementation(() => {});
  ship("1");
  await app.FolderUtil.initLocalFolder();
  expect(page()).toBe("1");
  expect(existsSync(inDocuments("background"))).toBe(true);

  // Unpacking again would overwrite this text, so its survival shows that equal versions skip the
  // work.
  writeFileSync(inDocuments("website", "webroot", "page.html"), "touched");
  await app.FolderUtil.initLocalFolder();
  expect(page()).toBe("touched");

  // A hundred zero bytes are no zip archive. Unpacking fails before the version is copied, so "1"
  // stays recorded, differs from "2", and the next call tries again.
  ship("2", new Uint8Array(100));
  await app.FolderUtil.initLocalFolder();
  expect(errors).toHaveBeenCalledTimes(1);
  ship("2");
  await app.FolderUtil.initLocalFolder();
  expect(page()).toBe("2");
});

test("missing database files are created, and a damaged one is reported but not changed", async () => {
  vi.spyOn(console, "error").mockImplementation(() => {});
  const messages: string[] = [];
  app.setToastDisplay({ show: ({ text }) => messages.push(text), hide: () => {} });
  mkdirSync(inDocuments("config"), { recursive: true });
  // An empty file counts as existing, so it is opened and not created anew. SQLite takes it for an
  // empty database, hence no message about it.
  writeFileSync(inDocuments("config", "books.db"), "");
  writeFileSync(inDocuments("config", "notes.db"), "nonsense");

  await app.FolderUtil.initLocalDatabase();

  expect(messages).toEqual([expect.stringContaining("config/notes.db")]);
  expect(readFileSync(inDocuments("config", "notes.db"), "utf8")).toBe("nonsense");
  expect(readFileSync(inDocuments("config", "books.db"), "utf8")).toBe("");
  // Every SQLite file starts with this text; latin1 maps each byte to one character, so binary
  // content can be searched.
  expect(readFileSync(inDocuments("config", "words.db"), "latin1")).toContain("SQLite format 3");
  expect(await app.DatabaseService.getAllRecords("words")).toEqual([]);
});
