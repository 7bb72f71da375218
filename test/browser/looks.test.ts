// Chooses a font and a background from the server and an own colour, and checks them on a book's page.

import { mkdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { expect, it, onTestFinished } from "vitest";
import { makeEpub, numberedText } from "../../engine/test/makeEpub";
import { makePng } from "../../engine/test/makePng";
import { startTestServer } from "../account/testServer";
import { makeBookFolder } from "../bookFolder";
import { openApp, sheetsGone } from "./app";
import { chooseFromMenu, firstWord, loadedFonts, styleOf, turned } from "./readerPage";

const book = makeEpub({ chapters: [{ name: "one.xhtml", title: "One", body: numberedText(8, "a") }] });
/**
 * A real font file from an installed package, which the server offers under the name of Lora. The
 * browser has to be able to load it for the check of loaded fonts to pass.
 */
const font = join(
  import.meta.dirname,
  "../../node_modules/pdfjs-dist/standard_fonts/LiberationSans-Italic.ttf",
);

/**
 * A read can fail while the book's frames are being replaced. It then counts as null, which
 * matches no expected value, and the poll tries again.
 */
const poll = <Value>(read: () => Promise<Value>) =>
  expect.poll(() => read().catch(() => null), { timeout: 50_000 });

it("shows a book with a downloaded font and background, then with an own colour", {
  timeout: 300_000,
}, async () => {
  const server = await startTestServer();
  // The keys are paths below the server's files folder. The picture's width of 90 serves later to
  // recognise it on the page.
  const offered = {
    "fonts/Lora/Lora-VF.ttf": readFileSync(font),
    "backgrounds/mobile/official-background-2.png": makePng(90, 160),
  };
  for (const [name, content] of Object.entries(offered)) {
    const path = join(server.folder, "files", name);
    mkdirSync(dirname(path), { recursive: true });
    writeFileSync(path, content);
  }
  const { page, errors, close } = await openApp({}, await makeBookFolder(book), server.url);
  // The order matters: the app closes before its server stops, and the folder is deleted when
  // nothing uses it any more.
  onTestFinished(async () => {
    await close();
    await server.stop();
    rmSync(server.folder, { recursive: true, force: true });
  });
  const press = (name: string | RegExp) => page.getByRole("button", { name, exact: true }).last().click();
  const told = (text: string) => page.getByText(text, { exact: true }).last().waitFor();
  // Opens a menu only when the page shows its first word again, as each change of looks lays the
  // book out anew. It reads word, which is declared further down, so it must not be called before
  // that line has run.
  const choose = async (menu: string, ...names: (string | RegExp)[]) => {
    await poll(() => firstWord(page)).toBe(word);
    await chooseFromMenu(page, menu);
    for (const name of names) await press(name);
  };
  await press("A small book");
  const word = await turned(page);

  // The list offers this font, but the server's folder has only Lora. The app has to say so and
  // stay usable for the next download.
  const noPackageHas = ["Zhuque Fangsong", "Zhuque Fangsong Regular"];
  await choose("Settings", /^Default font family/, "Download featured fonts", ...noPackageHas);
  await told("This file is not on the server.");
  await press("Lora");
  await press("Lora Regular");
  await told("Download successful");
  await press("Exit");
  await choose("Settings", /^Default font family/, "Lora Regular");
  await poll(() => loadedFonts(page)).toEqual(["Lora-VF"]);
  // The font menu has to close by itself and leave one sheet, which the Escape below then closes.
  await expect.poll(() => page.getByRole("dialog").count(), { timeout: 50_000 }).toBe(1);
  await page.keyboard.press("Escape");
  await sheetsGone(page);

  await choose(
    "Theme",
    "Background image",
    "Import",
    "Download featured backgrounds",
    "Background image 2",
    "Download",
  );
  // The button's name changes once the download is done, so finding it under the new name is the
  // check.
  await press("Background already downloaded");
  await press("Back");
  await sheetsGone(page);
  await press("Exit");
  // The picture was number 2 among the featured ones, but is the first among the user's own.
  await press("Background image 1, From import");
  await press("Back");
  const picture = page.locator("img[src*='background/official-background-2.png']").last();
  // A natural width of 90 proves that the file from the server is shown and has been decoded.
  await poll(() => picture.evaluate((image: HTMLImageElement) => image.naturalWidth)).toBe(90);

  await choose("Theme", "Background color", "Custom");
  await page.getByRole("textbox", { name: "HEX" }).fill("#ffeedd");
  await press("Text color: #594429");
  await press("Confirm");
  // The text colour #594429 in decimal: 59 is 89, 44 is 68 and 29 is 41.
  await poll(() => styleOf(page, "p", ["color"])).toEqual(["rgb(89, 68, 41)"]);
  // Choosing a colour also has to take the background picture off the page.
  await picture.waitFor({ state: "detached" });
  // The custom colour has joined the list of colours, under its name in capitals.
  await choose("Theme", "Background color", "#FFEEDD");
  expect(errors).toEqual([]);
});
