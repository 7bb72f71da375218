// Checks that all screens are accessible: each control has a suitable name and role.

import { readdirSync } from "node:fs";
import { join } from "node:path";
import axe, { type AxeResults } from "axe-core";
import { zipSync } from "fflate";
import type { Locator } from "playwright-core";
import { expect, it, onTestFinished } from "vitest";
import { makeEpub, numberedText } from "../../engine/test/makeEpub";
import { makePdf } from "../../engine/test/makePdf";
import { makePng } from "../../engine/test/makePng";
import { startTestServer } from "../account/testServer";
import { makeBookFolder, putNotes } from "../bookFolder";
import { testNote } from "../testRecords";
import { openApp } from "./app";
import { signInByEmail } from "./signIn";

const routes = readdirSync(join(import.meta.dirname, "../../src/routes"), { recursive: true })
  .map((file) => `/${String(file).replaceAll("\\", "/")}`)
  .filter((file) => file.endsWith(".tsx") && !/\/(_layout|\+not-found)\.tsx$/.test(file))
  .map((file) => file.replace("/(tabs)", "").replace(/(?<=\/)index\.tsx$|\.tsx$/, ""));

const epub = makeEpub({ chapters: [{ name: "a.xhtml", title: "One", body: numberedText(4, "a") }] });
const comic = zipSync({ "1.png": makePng(60, 80), "2.png": makePng(60, 80) });
const pdf = makePdf({ pages: [{ picture: 20 }, { picture: 20 }] });

// Not checked, because the colours are prescribed by the design.
const options = { iframes: false, rules: { "color-contrast": { enabled: false } } };

/** The library for each reader: "/reader" opens the book that was read last. */
const libraries = [
  { folder: () => makeBookFolder(comic, {}, 1, { format: "CBZ" }), shows: ["/comic-reader"] },
  {
    folder: () => makeBookFolder(pdf, {}, 1, { format: "PDF", description: "scanned" }),
    shows: ["/pdf-reader"],
  },
  {
    folder: async () => {
      const folder = await makeBookFolder(epub, {}, 3);
      await putNotes(folder, [
        testNote({ bookKey: "8", chapter: "One", text: "a1 a2", notes: "On the tides", percentage: "0.5" }),
      ]);
      return folder;
    },
    shows: routes.filter((route) => !/comic|pdf/.test(route)),
  },
];

/**
 * A control's first text is its label, followed by a value or an explanation. The axe rule expects the name to contain
 * all texts, joined without spaces, so it reports these controls by mistake.
 */
async function isNamedAsShown(control: Locator): Promise<boolean> {
  // The control may have been replaced by data that has loaded meanwhile.
  if ((await control.count()) === 0) return true;
  return control.evaluate((element) => {
    const texts = document.createTreeWalker(element, NodeFilter.SHOW_TEXT, ({ parentElement }) =>
      parentElement?.closest("[aria-hidden]") ? NodeFilter.FILTER_REJECT : NodeFilter.FILTER_ACCEPT,
    );
    return !!element.ariaLabel?.includes(texts.nextNode()?.textContent ?? "");
  });
}

it.each(libraries)("has no serious fault on $shows.0 and its like", { timeout: 900_000 }, async (library) => {
  const server = await startTestServer();
  const { page, host, close } = await openApp({}, await library.folder(), server.url);
  onTestFinished(async () => {
    await close();
    await server.stop();
  });
  await page.route("https://**", (request) => request.abort());
  // The account screen redirects users who are not signed in.
  await signInByEmail(page, server);
  const openWebPage = async () => {
    await page.goto(`${host.origin}/setting/about`);
    await page.getByText("Credits").click();
    await page.waitForURL("**/browser");
  };
  const faults: string[] = [];
  for (const route of library.shows) {
    if (route === "/browser") await openWebPage();
    else await page.goto(host.origin + route);
    // Some screens keep polling the host.
    await page.waitForLoadState("networkidle", { timeout: 5_000 }).catch(() => {});
    expect(new URL(page.url()).pathname).toBe(route);
    await page.evaluate(axe.source);
    const { violations } = await page.evaluate<AxeResults>(`axe.run(${JSON.stringify(options)})`);
    for (const { id, impact, nodes } of violations) {
      if (impact !== "serious" && impact !== "critical") continue;
      for (const { html, target } of nodes) {
        if (id === "label-content-name-mismatch" && (await isNamedAsShown(page.locator(String(target)))))
          continue;
        faults.push(`${route} ${id}: ${html.slice(0, 200)}`);
      }
    }
  }
  expect(faults).toEqual([]);
});
