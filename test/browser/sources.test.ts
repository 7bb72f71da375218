// Tests all sources from which books can be imported.

import { mkdirSync, readdirSync, symlinkSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { expect, it, onTestFinished, vi } from "vitest";
import { makeEpub, numberedText } from "../../engine/test/makeEpub";
import { programOf } from "../../scripts/debianPackages.mjs";
import { startTestServer } from "../account/testServer";
import { startApache } from "../servers/apache";
import { opdsLogin, startOpdsServer } from "../servers/opds";
import { copyOfData, temporaryFolder } from "../testHost";
import { openApp, sheetsGone } from "./app";
import { fillDriveForm } from "./bindDrive";
import { signInByEmail } from "./signIn";

/**
 * Imports books from a catalogue, from another device, from local folders and from a drive, and
 * judges the result by the files in the host's data folder. `novel` builds a small EPUB in memory;
 * its books share their text and differ by title, which makes them different files. `open` starts
 * an app on a given screen and returns it with two helpers, `filesIn` and `hasImported`. Servers
 * and folders have to be ready before `open`, since the app gets its surroundings at the start.
 * What a test starts is registered for cleanup, so it also ends after a failure.
 */
const novel = (title: string) =>
  Buffer.from(makeEpub({ title, chapters: [{ name: "a.xhtml", body: numberedText(1, "a") }] }));
/**
 * Where several buttons match, the last one in the document is pressed.
 */
const press = (page: Page, name: string | RegExp) => page.getByRole("button", { name }).last().click();
const said = (page: Page, text: string | RegExp) => page.getByText(text).first().waitFor();

async function open(path: string, dataFolder?: string, serverUrl?: string) {
  const app = await openApp({}, dataFolder, serverUrl);
  // Registered before the first navigation, so the app is closed even if the screen does not load.
  onTestFinished(app.close);
  await app.page.goto(app.host.origin + path);
  const filesIn = (...folder: string[]) => readdirSync(join(app.host.dataFolder, ...folder));
  const hasImported = async (count: number) => {
    // `count` is the total in the folder, not the number just added. The generous time limit
    // leaves room for the import itself.
    await expect.poll(() => filesIn("documents", "book"), { timeout: 60_000 }).toHaveLength(count);
    await app.page.getByRole("dialog").waitFor({ state: "detached" });
  };
  return { ...app, filesIn, hasImported };
}

it("browses, pages through and searches a catalogue with a login, and downloads a book", async () => {
  const server = await startOpdsServer(novel("From the catalogue"));
  onTestFinished(server.stop);
  const { page, host, hasImported, filesIn, errors } = await open("/opds-list");
  await press(page, "Add OPDS Catalog");
  const fields = {
    "OPDS Catalog URL": server.url,
    "Catalog Name": "Home",
    Username: opdsLogin.username,
    Password: opdsLogin.password,
  };
  for (const [name, value] of Object.entries(fields)) await page.getByPlaceholder(name).fill(value);
  await press(page, "Confirm");
  await sheetsGone(page);
  await press(page, /^Home/);
  await press(page, "Novels");
  await page.locator("img[src^='data:image/png']").first().waitFor({ state: "attached" });
  // Scrolling the fifteenth entry into view has to bring the sixteenth without a further press, so
  // the catalogue loads its next page by itself.
  await page.getByText("Volume 15").scrollIntoViewIfNeeded();
  await said(page, "Volume 16");

  // Goes up one level, and does not close the catalogue.
  await page.keyboard.press("Escape");
  // An unescaped `&` begins a new parameter in a URL's query, and would cut the search down to
  // "war ".
  await page.getByRole("searchbox").fill("war & peace");
  await page.keyboard.press("Enter");
  await press(page, /^About war and peace/);
  await said(page, /^A tale\.$/);
  await press(page, "Download EPUB");
  await hasImported(1);
  // The download must not leave a temporary file behind once the book is in the library.
  expect(filesIn("cache", "temp")).toEqual([]);

  // Deletes the password, as on a device that has received the catalogue by sync.
  await page.evaluate(async () => {
    // This function runs in the page, so it can use the page's own key and id to speak to the host
    // as the app does.
    const { key, boot } = globalThis.veldoHost;
    const headers = { "x-veldo-key": key, "x-veldo-page": boot.pageId };
    const ask = async (service: string, data: object) =>
      (await fetch(`/api/${service}`, { method: "POST", headers, body: JSON.stringify(data) })).json();
    const { entries } = await ask("store/item", { name: "opdsCatalogs" });
    // The id is the part before the first tab, written as JSON: `"a1"` in quotes would become a1.
    // The first entry is the right one, since the test has added a single catalogue.
    const id = JSON.parse(entries.split("\t")[0]);
    await ask("secure/set", { name: `opdsCatalogs.${id}.password`, value: null });
  });
  await page.goto(`${host.origin}/opds-list`);
  await press(page, /^Home/);
  // The title names the server's host as well, so the reader sees where the password will go.
  await page.getByRole("dialog", { name: `Home (${new URL(server.url).host})` }).waitFor();
  await page.getByPlaceholder("Enter password").fill(opdsLogin.password);
  await press(page, "Confirm");
  await press(page, "Novels");
  await said(page, "Volume 1");
  expect(errors).toEqual([]);
});

it("accepts books from another device that has the code, including two with the same name", async () => {
  const { page, browser, hasImported } = await open("/wifi-transfer");
  const address = await page.getByRole("link", { name: /^http/ }).innerText();
  const other = await browser.newPage();
  await other.goto(address);
  const enter = async (code: string) => {
    await other.getByLabel("Enter the code").fill(code);
    await other.keyboard.press("Enter");
  };
  await enter("2222-2222");
  await said(other, "Wrong code");
  // The request bypasses the form on the page, so it is the host that has to refuse an upload
  // without the code.
  expect(
    await other.evaluate(async () => (await fetch("dav/a.txt", { method: "PUT", body: "a" })).status),
  ).toBe(401);

  // Typed in lower case, since the code has to be accepted in either case.
  await enter((await page.getByText(/^\w{4}-\w{4}$/).innerText()).toLowerCase());
  await said(other, "Import local books");
  // The same file name with different contents: a second upload that replaced the first would
  // leave one book and fail the count. The empty type gives no hint at the format.
  const given = [novel("One"), novel("Two")].map((buffer) => ({ name: "book.epub", mimeType: "", buffer }));
  await other.setInputFiles("[type=file]", [
    ...given,
    { name: "song.mp3", mimeType: "", buffer: Buffer.from("la") },
  ]);
  await said(other, "After the upload is complete");
  await said(other, "Unsupported format");
  await press(page, "Refresh");
  await press(page, /^Import$/);
  await hasImported(2);

  // Sharing has to end with the page that started it. Any reply counts as open, even an error
  // status, since `fetch` rejects only if no answer arrives.
  await page.close();
  await expect
    .poll(() =>
      fetch(address).then(
        () => "open",
        () => "closed",
      ),
    )
    .toBe("closed");
});

it("finds books on the device, and those in an auto-import folder at the next start", async () => {
  const home = temporaryFolder();
  const folder = join(home, "Books");
  mkdirSync(folder);
  // The link leads from the folder back to its parent. A search that followed it would go round in
  // circles or find the story more than once, and the total would not be 1.
  symlinkSync(home, join(folder, "back"));
  // The text has 28,000 characters, against 22 in the note. The ending in capitals must be
  // recognized too.
  writeFileSync(join(folder, "Long story.TXT"), "A long story. ".repeat(2_000));
  writeFileSync(join(home, "note.txt"), "too small to be a book");
  // Set before the first app starts, and kept until the test has finished, because the second app
  // needs the same folder.
  vi.stubEnv("VELDO_HOME_FOLDER", home);
  onTestFinished(() => void vi.unstubAllEnvs());

  const { page, host, hasImported } = await open("/scan-book");
  await said(page, "Total 1 books");
  // The request carries the valid key, yet the note was not offered as a book, so its content must
  // not be handed out.
  const readNote = () =>
    fetch(`/files/found/note.txt?key=${globalThis.veldoHost.key}`).then((reply) => reply.text());
  expect(await page.evaluate(readNote)).toContain("denied");
  await page.getByRole("checkbox", { name: /^Long story/ }).click();
  await press(page, "Import (1)");
  await hasImported(1);

  await page.goto(`${host.origin}/auto-import`);
  await press(page, "Add local folder");
  await press(page, /^Books/);
  await press(page, "Import: Books");
  // The folder's single book came in by the scan before, and is recognized instead of being
  // imported twice.
  await said(page, "All books already imported");
  // The same size as the existing file, so that only the content differs.
  writeFileSync(join(folder, "Another.txt"), "A next story. ".repeat(2_000));
  // The new app starts from the copied library with one book. It has to find the other by itself,
  // which makes two.
  await (await open("/", copyOfData(host))).hasImported(2);
});

// Runs where Apache is installed, and is skipped elsewhere.
it.skipIf(!programOf("apache"))("binds a drive and imports one of its folders", async () => {
  const [server, apache] = await Promise.all([startTestServer(), startApache()]);
  onTestFinished(async () => void (await Promise.all([server.stop(), apache.stop()])));
  // Unescaped in a URL, the `#` would begin the fragment and cut the folder's name down to "Shelf
  // ".
  await apache.write("Shelf #1/one.epub", novel("One"));
  await apache.write("Shelf #1/deep/two.epub", novel("Two"));
  await apache.write("Shelf #1/deep/cover.jpg", Buffer.from("a picture"));
  const { page, host, hasImported, filesIn } = await open("/", undefined, server.url);
  await signInByEmail(page, server);
  await page.goto(`${host.origin}/import-cloud`);
  await press(page, /^WebDAV/);
  await fillDriveForm(page, "webdav", apache.record);
  await press(page, "Confirm");
  await sheetsGone(page);
  await press(page, /^VeldoReader/);
  await press(page, "Import: Shelf #1");
  await press(page, "Confirm");
  // Subfolders are included and the picture is left out: three files lie in the folder, and two
  // become books.
  await hasImported(2);
  expect(filesIn("cache", "temp")).toEqual([]);
});
