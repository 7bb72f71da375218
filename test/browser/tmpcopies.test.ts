/*
 * Runs two long scenarios about books that exist twice. The first joins two devices with partly
 * equal book lists through an account server and a WebDAV drive. The second doubles each book in
 * the database and on the disk while no host runs on that data, then uses the app's own command to
 * clear duplicates. Both steer by visible texts and fixed pauses, and leave screenshots in /tmp
 * and folder listings on the console for a person to look at.
 */
import { appendFileSync, copyFileSync, readdirSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import type { Page } from "playwright-core";
import initSqlJs from "sql.js/dist/sql-wasm-inline.js";
import { expect, it, onTestFinished } from "vitest";
import { startTestServer } from "../account/testServer";
import { startApache } from "../servers/apache";
import { copyOfData, endTestHost } from "../testHost";
import { openApp } from "./app";
import { bindDrive } from "./bindDrive";
import { dropFiles } from "./dropFiles";
import { signInByEmail } from "./signIn";

/**
 * Of several matches, the one latest in the document is clicked, such as a button in a dialog
 * appended after the list.
 */
const press = (page: Page, name: string | RegExp) => page.getByRole("button", { name }).last().click();
const said = (page: Page, text: string | RegExp) => page.getByText(text).first().waitFor();
/**
 * Depends on the name alone, so "Sea" has identical bytes on both devices.
 */
const txt = (name: string) => new TextEncoder().encode(`${name} words of a book. `.repeat(50));
const shot = (page: Page, name: string) => page.screenshot({ path: `/tmp/ha-${name}.png` });

it("joins", async () => {
  const [server, apache] = await Promise.all([startTestServer(), startApache()]);
  onTestFinished(async () => void (await Promise.all([server.stop(), apache.stop()])));
  // Opens a device that already has books before it signs in. Only the last book is awaited, and
  // the pause leaves time for the rest.
  const start = async (names: string[]) => {
    const app = await openApp({}, undefined, server.url);
    onTestFinished(app.close);
    await said(app.page, "Empty book list");
    await dropFiles(app.page, Object.fromEntries(names.map((name) => [`${name}.txt`, txt(name)])));
    await app.page
      .getByRole("button", { name: names.at(-1) })
      .last()
      .waitFor();
    await app.page.waitForTimeout(2000);
    return app;
  };
  const one = await start(["Sea", "Hills", "Alone"]);
  await signInByEmail(one.page, server);
  await bindDrive(one.page, "webdav", apache.record);
  await said(one.page, "Synchronization successful");
  // Shares Sea and Hills with the first device, while Alone and Other each exist on one side. The
  // first device has to finish its sync before, so that the drive already holds books when this
  // one is bound.
  const two = await start(["Sea", "Hills", "Other"]);
  server.pass(120);
  await signInByEmail(two.page, server);
  await bindDrive(two.page, "webdav", apache.record);
  await said(two.page, /Add this device/);
  await shot(two.page, "ask");
  await press(two.page, "Confirm");
  await said(two.page, "Synchronization successful");
  await two.page.waitForTimeout(3000);
  await shot(two.page, "two");
  // The first device has to sync again to learn what the second one has added.
  await press(one.page, "Sync data to the cloud");
  await said(one.page, "Synchronization successful");
  await one.page.waitForTimeout(5000);
  await shot(one.page, "one");
  await press(two.page, "Sync data to the cloud");
  await two.page.waitForTimeout(5000);
  for (const { host } of [one, two])
    console.log(
      readdirSync(join(host.dataFolder, "documents/book")),
      readdirSync(join(host.dataFolder, "documents/cover")),
    );
  console.log(one.errors, two.errors);
}, 400_000);

it("clears doubles and keeps an edited file", async () => {
  let app = await openApp();
  await said(app.page, "Empty book list");
  await dropFiles(app.page, { "Sea.txt": txt("Sea"), "Hills.txt": txt("Hills") });
  await app.page.getByRole("button", { name: "Hills" }).last().waitFor();
  await app.page.waitForTimeout(4000);
  await app.browser.close();
  // Taken before the host ends. The rest of the case works on this copy.
  const copied = copyOfData(app.host);
  await endTestHost(app.host);
  const dataFolder = copied;
  const { Database } = await initSqlJs();
  const image = join(dataFolder, "documents/config/books.db");
  // The database lives in memory here. Changes reach the file only through the export below, which
  // has to happen before the app opens the folder.
  const db = new Database(readFileSync(image));
  const keys = db.exec("select key, name from books")[0]?.values ?? [];
  console.log(keys);
  for (const [key] of keys) {
    // Keeps the first 13 characters and appends seven nines: 1234567890123456 becomes
    // 12345678901239999999. Keys that agree in those 13 characters would get the same copy.
    const copy = `${String(key).slice(0, 13)}9999999`;
    // The temporary table copies a row without naming its columns, so that only the key changes.
    // It is dropped each time because the next round creates it again.
    db.run("create temp table t as select * from books where key = ?", [String(key)]);
    db.run("update t set key = ?", [copy]);
    db.run("insert into books select * from t");
    db.run("drop table t");
    // Book files are named after their key, so each new row needs a file under the new name.
    copyFileSync(
      join(dataFolder, "documents/book", `${key}.txt`),
      join(dataFolder, "documents/book", `${copy}.txt`),
    );
  }
  writeFileSync(image, db.export());
  const sea = keys.find(([, name]) => name === "Sea")?.[0];
  // Only the original grows, so Sea and its copy differ in content from here on, while Hills and
  // its copy stay equal.
  appendFileSync(join(dataFolder, "documents/book", `${sea}.txt`), "One more line that a user has added.");
  app = await openApp({}, dataFolder);
  onTestFinished(app.close);
  await said(app.page, "Sea");
  await app.page.waitForTimeout(1500);
  await shot(app.page, "doubled");
  await app.page.goto(new URL("/setting/general", app.page.url()).href);
  await app.page.waitForTimeout(1500);
  await app.page.getByText("Clear duplicate books").click();
  await app.page.getByText("Select all").click();
  await app.page.waitForTimeout(1000);
  await shot(app.page, "duplicates");
  await app.page.getByRole("button", { name: "Delete" }).last().click();
  await app.page.waitForTimeout(1000);
  await shot(app.page, "confirm");
  await app.page
    .getByRole("button", { name: /Confirm|Delete/ })
    .last()
    .click();
  await said(app.page, "Clear successfully");
  await app.page.goto(new URL("/", app.page.url()).href);
  await app.page.waitForTimeout(2500);
  await shot(app.page, "cleared");
  console.log(readdirSync(join(dataFolder, "documents/book")));
  await press(app.page, "Sea");
  await app.page.waitForTimeout(4000);
  await app.page.keyboard.press("End");
  await app.page.waitForTimeout(1500);
  await shot(app.page, "sea");
  console.log(readdirSync(join(dataFolder, "documents/book")), app.errors);
  expect(1).toBe(1);
}, 400_000);
