// A book's own styles below the app's style sheet.

import { afterAll, beforeAll, expect, it } from "vitest";
import type { BookOpenOptions } from "../protocol";
import { appSheets } from "../soak/appSheets.mjs";
import { Lab, type Reading } from "./browser";
import { makeEpub, numberedText } from "./makeEpub";

let lab: Lab;

beforeAll(async () => {
  lab = await Lab.start();
});
afterAll(() => lab.stop());

/**
 * `style` is the book's own sheet, in the chapter's head. `settings` shape the app's sheet, which
 * is applied over it, and `options` go to the engine. Each call opens a new page.
 */
async function open(
  style: string,
  body: string,
  settings: Record<string, string> = {},
  options: Partial<BookOpenOptions> = {},
): Promise<Reading> {
  const reading = await lab.openPage();
  const book = makeEpub({ chapters: [{ name: "a.xhtml", head: `<style>${style}</style>`, body }] });
  await reading.open(lab.stage("own.epub", book), options, undefined, appSheets(settings).reflowable);
  return reading;
}

/** The computed size and font size of an element in pixels, and the space at its sides within the page. */
function look(reading: Reading, selector: string) {
  // The selector is passed as an argument because the function runs in the page. Only the first
  // matching element is measured.
  return reading.page.evaluate((wanted) => {
    const frame = [...document.querySelectorAll("iframe")].find(
      (each) => each.style.visibility === "visible",
    );
    const element = frame?.contentDocument?.querySelector(wanted);
    if (!frame || !element) throw new Error(`No ${wanted} on show`);
    const { left, right, top } = element.getBoundingClientRect();
    const { fontSize, lineHeight } = getComputedStyle(element);
    const size = Number.parseFloat(fontSize);
    // `right` is the distance from the frame's right edge, so equal margins give equal numbers.
    // `lines` is the line height as a multiple of the letters: 40 pixels at a size of 20 give 2.
    return { left, right: frame.clientWidth - right, top, size, lines: Number.parseFloat(lineHeight) / size };
  }, selector);
}

it("gives blocks their own margins, and not more than a small page can spare", async () => {
  const style = `.quote{margin:1em 2em} .centre{width:50%;margin:0 auto} .verse{margin-left:15%;margin-right:10%}
    .far{margin:0 0 0 12em} h2{margin-left:2em}`;
  const names = ["quote", "centre", "verse", "far"];
  const blocks = names.map((name) => `<div class="${name}">some words</div>`).join("");
  const reading = await open(
    style,
    `${blocks}<h2>Title</h2><p id="inline" style="margin-left:12em">x</p>${numberedText(1)}`,
  );
  const sides = async (selector: string) => {
    const { left, right } = await look(reading, selector);
    return [left, right];
  };
  // The numbers fit a page 360 wide with letters of 18: 2em is 36, and half the width leaves 90 on
  // both sides. 15% and 10% give 54 and 36. The heading's 45 is 2em of its own larger letters,
  // 22.5.
  expect(await sides(".quote")).toEqual([36, 36]);
  expect(await sides(".centre")).toEqual([90, 90]);
  expect(await sides(".verse")).toEqual([54, 36]);
  expect(await sides("h2")).toEqual([45, 0]);
  // 12em would be 216 pixels, more than half the page. The margin is held to 108, three tenths of
  // 360, whether it comes from a sheet or from a `style` attribute.
  expect(await sides(".far")).toEqual([108, 0]);
  expect(await sides("#inline")).toEqual([108, 0]);
});

// Only the bare 1.5 grows with the letters of each element. A height in em or percent is worked
// out on `body` and inherited as a fixed length, and 24px and 18pt are the same fixed length. At
// letters of 36, 24 pixels would be just 0.67 of their size, and lines would overlap.
it.each(["1.5em", "150%", "24px", "18pt", "1.5"])(
  "gives larger letters more room between lines of %s",
  async (height) => {
    const reading = await open(`body{font-size:1em;line-height:${height}}`, numberedText(1), {
      fontSize: "36",
    });
    const { size, lines } = await look(reading, "p");
    expect(size).toBe(36);
    expect(lines).toBeGreaterThan(1.3);
  },
);

it("keeps a large first letter beside the text of the chosen size", async () => {
  const style = ".drop{float:left;font-size:3em;line-height:0.8} .span{font-size:11px}";
  const body = '<p><span class="drop">A</span> long <span class="span">time</span> ago</p>';
  const reading = await open(style, body, { fontSize: "20", lineHeight: "2" });
  // A size relative to the text is kept: 3em of the chosen 20 is 60, with its own tight line
  // height. The fixed 11px of the other span gives way to the chosen size and line height.
  expect(await look(reading, ".drop")).toMatchObject({ size: 60, lines: 0.8 });
  expect(await look(reading, ".span")).toMatchObject({ size: 20, lines: 2 });
});

it("sets paragraphs apart where lines run down, and begins each at the top", async () => {
  const reading = await open("html{writing-mode:vertical-rl} p{margin:0}", "<p>一</p><p>二</p>", {
    paraSpacing: "30",
  });
  const [first, second] = [await look(reading, "p"), await look(reading, "p + p")];
  // Vertical lines follow each other from right to left, so the second paragraph is further from
  // the right edge. The difference is the width of the first paragraph plus the space between
  // them. A margin below the paragraph would not widen it.
  expect(second.top).toBe(first.top);
  expect(second.right - first.right).toBeGreaterThan(50);
});

it.each([
  ["a pale page", { backgroundColor: "rgba(233, 216, 188,1)", textColor: "rgba(89, 68, 41,1)" }],
  ["a dark page", { backgroundColor: "rgba(25, 35, 30,1)", textColor: "rgba(200, 220, 200,1)" }],
])("leaves no letters on ground of their own lightness: %s", async (_, settings) => {
  // The book's colours are mixed on purpose: grounds with and without letters of their own,
  // letters without a ground, and some with `!important`. Any pair in which only one side is
  // replaced by the app's colour may become unreadable.
  const style = `body{background:black;color:white} h1{background:#036;color:#fff} .note{background:#333;color:#eee}
    .night{color:#fff} .pale{background:#ffe;color:#530 !important} section .ink{color:#000 !important}`;
  const body = `<section><h1>a</h1><div class="note">b<p>c</p></div><p class="night">d</p><div class="night">e</div>
    <div class="pale">f<p>g</p></div><div class="ink">h</div>i</section>`;
  // The dark ground starts with 25, and the pale one has no "25" in it.
  const isDarkMode = settings.backgroundColor.includes("25") ? "yes" : "no";
  const reading = await open(style, body, settings, { isDarkMode });
  const unseen = await reading.page.evaluate((paper) => {
    const frame = [...document.querySelectorAll("iframe")].find(
      (each) => each.style.visibility === "visible",
    );
    const lightness = (colour: string) => {
      // The pattern also finds the opacity, but only the first three numbers are used. The pale
      // page comes to about 212 and its letters to 66.
      const [red = 0, green = 0, blue = 0] = (colour.match(/[\d.]+/g) ?? []).map(Number);
      return (red + green + blue) / 3;
    };
    const isClear = (colour: string) => colour === "rgba(0, 0, 0, 0)";
    return [...(frame?.contentDocument?.querySelectorAll("section, section *") ?? [])].flatMap((element) => {
      let ground = getComputedStyle(element).backgroundColor;
      // A clear background shows what is behind it, so the search goes up through the parents to
      // the first one with a colour. If none has any, the page's own colour is the ground.
      for (let at = element.parentElement; at && isClear(ground); at = at.parentElement)
        ground = getComputedStyle(at).backgroundColor;
      const difference =
        lightness(getComputedStyle(element).color) - lightness(isClear(ground) ? paper : ground);
      // Less than 80 apart counts as unreadable; the app's own pairs are about 146 and 177 apart.
      // Returning the markup makes a failure name the elements concerned.
      return Math.abs(difference) < 80 ? [element.outerHTML] : [];
    });
  }, settings.backgroundColor);
  expect(unseen).toEqual([]);
});
