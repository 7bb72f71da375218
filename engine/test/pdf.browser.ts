/*
 * Runs generated PDF documents through the reader in a real browser and judges the outcome by
 * painted pixels, boxes of elements and the messages that come back. One Lab serves the whole run:
 * a test stages bytes under a file name, gets a fresh page from openPage, opens the staged address
 * there and then acts by mouse, keys, touch or calls. The picture of a page is a canvas and its
 * text lies in a frame, so inkOf measures canvases while boxOf, startOf and marked look into
 * frames. Painting goes on after a book has opened, so checks of pixels and marks poll instead of
 * looking once.
 */
import { afterAll, beforeAll, expect, it } from "vitest";
import { quickClicks } from "../../test/quickClicks";
import { type BookOpenOptions, engineErrorTexts, type NoteRecord } from "../protocol";
import { addBook, isMetadata } from "./addBook";
import { defaultOptions, Lab, type Reading } from "./browser";
import { linesAt, makePdf, type PdfPage } from "./makePdf";

let lab: Lab;
beforeAll(async () => {
  lab = await Lab.start();
});
afterAll(() => lab.stop());

/**
 * The wait for "pdf-js-ready" comes before the page is handed out, so a test can open a PDF at
 * once. The size is spread last and may hold a width, a height or both.
 */
async function openPage(size = {}): Promise<Reading> {
  const reading = await lab.openPage({ page: "withdep.html", ...size });
  await reading.next("pdf-js-ready");
  return reading;
}

const asPdf = (options: Partial<BookOpenOptions> = {}) => ({ format: "PDF", ...options });
/**
 * The middle zone is named "center", and that name comes back as the event that the first test
 * waits for after a single tap.
 */
const zones = { touchControlA: "left", touchControlB: "center", touchControlC: "right" } as const;
const plain = (text: string): PdfPage => ({ texts: [{ text, x: 200, y: 300, size: 30 }] });

/** The bounding box of everything painted on the visible pages, and the number of canvas pixels for each CSS pixel. */
function inkOf(reading: Reading) {
  // The function runs inside the page, so it can use nothing from this module and has to return
  // plain data.
  return reading.page.evaluate(() => {
    const canvases = [...document.querySelectorAll("canvas")].filter(
      (each) => getComputedStyle(each).visibility === "visible",
    );
    const found = canvases.flatMap((canvas) => {
      const { width, height } = canvas;
      // Four bytes stand for each pixel, row by row from the top left corner. A canvas that nobody
      // has painted reads as 0 throughout and so counts as ink from edge to edge.
      const dots = canvas.getContext("2d")?.getImageData(0, 0, width, height).data ?? [];
      const box = canvas.getBoundingClientRect();
      // Sets keep one entry for each column and row that holds ink. That bounds the number of
      // arguments spread into Math.min and Math.max below, where a list of all dark pixels could
      // be too long for a call.
      const [xs, ys] = [new Set<number>(), new Set<number>()];
      for (let i = 0; i < width * height; i++) {
        // The red byte alone decides: up to 100 is ink, anything lighter is paper, and a missing
        // byte counts as white.
        if ((dots[i * 4] ?? 255) > 100) continue;
        // Turns a pixel's index into a place in the window. On a canvas 800 pixels wide that is
        // shown 400 wide, index 1610 is column 10 of row 2, which lies 5 to the right of the box's
        // left edge and, at the same scale, 1 below its top.
        xs.add(box.left + ((i % width) * box.width) / width);
        ys.add(box.top + (Math.floor(i / width) * box.height) / height);
      }
      const ink = {
        left: Math.min(...xs),
        right: Math.max(...xs),
        top: Math.min(...ys),
        bottom: Math.max(...ys),
      };
      // Without ink the minimum would be Infinity, so a blank canvas is left out here.
      return xs.size ? [{ ...ink, sharpness: width / box.width }] : [];
    });
    // If several canvases hold ink, the one with the most pixels for its size wins. If none does,
    // the result is undefined, which callers poll on.
    return found.sort((one, other) => other.sharpness - one.sharpness)[0];
  });
}

/** The bounding box of the first matching element in the visible frames. */
function boxOf(reading: Reading, selector: string) {
  return reading.page.evaluate((wanted) => {
    for (const frame of document.querySelectorAll("iframe")) {
      const own = frame.contentDocument?.querySelector(wanted)?.getBoundingClientRect();
      // The frame's own inline style has to say "visible"; a frame without that setting is passed
      // over, even if it can be seen.
      if (!own || frame.style.visibility !== "visible") continue;
      const { left, top, width } = frame.getBoundingClientRect();
      // clientWidth ignores transforms and the bounding box includes them, so their quotient is
      // the zoom of the frame. With a clientWidth of 600 drawn 300 wide the scale is 0.5, and an
      // element at 100 inside the frame lies 50 from its left edge. The same factor serves for
      // heights, which holds while both directions are scaled alike.
      const scale = width / frame.clientWidth;
      const [x, y] = [left + own.left * scale, top + own.top * scale];
      return { left: x, top: y, right: x + own.width * scale, bottom: y + own.height * scale };
    }
    return undefined;
  }, selector);
}

type Point = [x: number, y: number];

/** The place in the window of a word's start, of its first occurrence in the visible frames. */
async function startOf(reading: Reading, word: string): Promise<Point> {
  // Searches one text node at a time, so a word that is split between two elements is not found.
  const find = () =>
    reading.page.evaluate((wanted): [number, number] | null => {
      for (const frame of document.querySelectorAll("iframe")) {
        const doc = frame.contentDocument;
        if (!doc || frame.style.visibility !== "visible") continue;
        const texts = doc.createTreeWalker(doc.body, NodeFilter.SHOW_TEXT);
        for (let text = texts.nextNode(); text; text = texts.nextNode()) {
          const at = text.nodeValue?.indexOf(wanted) ?? -1;
          if (at < 0) continue;
          const range = doc.createRange();
          range.setStart(text, at);
          // The range covers one character, so a word given with a leading space yields the place
          // of that space, just behind the word before it.
          range.setEnd(text, at + 1);
          const own = range.getBoundingClientRect();
          const { left, top, width } = frame.getBoundingClientRect();
          const scale = width / frame.clientWidth;
          // One pixel inside the character and at half its height, so that rounding can't put the
          // point on its neighbour or on another line.
          return [left + own.left * scale + 1, top + ((own.top + own.bottom) / 2) * scale];
        }
      }
      return null;
    }, word);
  // The poll hands back no value, so the place is read once more after it. The zeros stand in if
  // the word has gone again in between.
  await expect.poll(find).not.toBeNull();
  return (await find()) ?? [0, 0];
}

/** Playwright's own mouse can't drag over frames without scripts. A place can depend on what happens before it. */
async function drag({ page }: Reading, ...points: (Point | (() => Promise<Point>))[]): Promise<void> {
  // The events go through the browser's debugging protocol, with "buttons" set to 1 so that the
  // moves count as made with the left button held.
  const mouse = await page.context().newCDPSession(page);
  let last: Point = [0, 0];
  const send = (type: "mousePressed" | "mouseMoved" | "mouseReleased", [x, y]: Point) =>
    mouse.send("Input.dispatchMouseEvent", { type, x, y, button: "left", buttons: 1, clickCount: 1 });
  for (const [i, point] of points.entries()) {
    // A function is called only when its turn comes, after the events before it were sent. It can
    // therefore wait for a page that the drag itself has turned to, and measure there.
    last = typeof point === "function" ? await point() : point;
    await send(i ? "mouseMoved" : "mousePressed", last);
  }
  // The button is let go at the last place reached, which for a function is the one it returned.
  await send("mouseReleased", last);
}

async function clickOn(reading: Reading, selector: string): Promise<void> {
  // A selector that matches nothing leads to a click at 0, 0 and not to an error, so a test learns
  // of it from what it expects next.
  const { left = 0, right = 0, top = 0, bottom = 0 } = (await boxOf(reading, selector)) ?? {};
  await reading.page.mouse.click((left + right) / 2, (top + bottom) / 2);
}

it("keeps a highlight on its words through zoom, crop, other modes and a restart", async () => {
  // Blank pages on both sides mean that the words are found only if the index "1" leads to the
  // second page.
  const url = lab.stage("marked.pdf", makePdf({ pages: [{}, plain("Marked words"), {}] }));
  let reading = await openPage();
  await reading.open(url, asPdf(), { chapterDocIndex: "1" });
  await expect.poll(() => inkOf(reading), { timeout: 20_000 }).toBeDefined();
  const { left = 0, right = 0, top = 0, bottom = 0 } = (await inkOf(reading)) ?? {};
  const middle = (top + bottom) / 2;
  // One pixel inside each end of the ink: the first click sets the start of the selection, and the
  // click with Shift held extends it over both words.
  await reading.page.mouse.click(left + 1, middle);
  await reading.page.keyboard.down("Shift");
  await reading.page.mouse.click(right - 1, middle);
  await reading.page.keyboard.up("Shift");
  const { selectedText, range, bookLocation } = await reading.next("select-text");
  expect(selectedText).toBe("Marked words");
  await reading.call("clearSelection");

  const note: NoteRecord = {
    key: "1",
    chapterIndex: 1,
    text: selectedText,
    range: JSON.stringify(range),
    notes: "",
    color: "background-#FEF3CD",
  };
  // Draws the note anew and then compares its box with the ink. It is called after each change of
  // layout, with the width that the ink must exceed there.
  const expectOnItsWords = async (leastWidth = 0) => {
    // The code is passed as a string because rendition is a global of the page. The range inside
    // the note was already turned into a string, so it is escaped a second time here.
    await reading.page.evaluate(`rendition.renderHighlighters(${JSON.stringify([note])}, () => {})`);
    const check = async () => {
      const [ink, mark] = [await inkOf(reading), await boxOf(reading, ".pavrik-note")];
      if (!ink || !mark) return "missing";
      // Each edge may be off by less than half the height of the ink: with ink 30 high, by less
      // than 15.
      const slack = (ink.bottom - ink.top) / 2;
      const isOn = (["left", "right", "top", "bottom"] as const).every(
        (edge) => Math.abs(ink[edge] - mark[edge]) < slack,
      );
      // Sharpness is canvas pixels for each CSS pixel, so a canvas that was merely stretched after
      // a zoom falls below 0.95. The measured boxes are returned on failure, so that the report
      // shows them instead of a bare false.
      return isOn && ink.sharpness > 0.95 && ink.right - ink.left > leastWidth ? "on" : { ink, mark };
    };
    await expect.poll(check, { timeout: 20_000 }).toBe("on");
  };
  await expectOnItsWords();

  // A single tap in the middle opens the menu, a double tap zooms.
  await reading.call("addTouchEvent", "yes", zones);
  // This place lies below the words. Waiting for "center" finishes the single tap before the two
  // quick ones begin.
  await reading.page.mouse.click(200, 500);
  await reading.next("center");
  // Both clicks are dispatched in one go inside the page, so no delay between the test and the
  // browser can pull them apart.
  await reading.page.evaluate(() => {
    for (const _ of [1, 2]) document.dispatchEvent(new MouseEvent("click", { clientX: 190, clientY: 350 }));
  });
  // Measured against the width before the zoom: words that were 160 wide now have to be more than
  // 384 wide.
  await expectOnItsWords((right - left) * 2.4);

  // The sides are taken off as shares of the page: 100 less 25 and 25 leaves half of it for the
  // same window, so the words become about twice as wide. The check below asks for more than 1.9
  // times.
  const crop = { top: 20, bottom: 10, left: 25, right: 25 };
  await reading.open(url, asPdf({ readerMode: "scroll", pdfCrop: crop }), bookLocation);
  await expectOnItsWords((right - left) * 1.9);

  reading = await openPage({ width: 1200, height: 700 });
  // inkOf reads the canvas and not the screen, so this passes only while the canvas itself keeps
  // dark letters on light paper in dark mode.
  await reading.open(url, asPdf({ readerMode: "double", isDarkMode: "yes", isBionic: "yes" }), bookLocation);
  await expectOnItsWords();

  // Converted text is laid out afresh and has no painted words to compare with, so it is enough
  // that the range made on the PDF page still finds a place for its mark.
  await reading.open(url, asPdf({ isConvertPDF: "yes" }), bookLocation);
  await reading.page.evaluate(`rendition.renderHighlighters(${JSON.stringify([note])}, () => {})`);
  await expect.poll(() => boxOf(reading, ".pavrik-note")).toBeDefined();
});

it("follows its outline and its links, and does nothing else that it asks for", async () => {
  // Any script that ran would leave its trace in window.hit, which is read at the end, after the
  // clicks and the search.
  const script = "/S/JavaScript/JS(app.launchURL('http://localhost:1/');top.hit=1)";
  // Pages count from 0 here, so the first link leads to the last of the three pages.
  const links = [
    { x: 50, y: 100, page: 2 },
    { x: 50, y: 200, action: "/S/URI/URI(https://example.org/)" },
    { x: 50, y: 300, action: "/S/URI/URI(javascript:top.hit=1)" },
    { x: 50, y: 400, action: "/S/Launch/F(program)" },
    { x: 50, y: 500, action: "/S/JavaScript/JS(top.hit=1)" },
  ];
  const pages = [
    { links },
    { texts: linesAt(50, 100, ["It is a very extra-", "ordinary thing."]) },
    plain("End"),
  ];
  const reading = await openPage();
  const bytes = makePdf({
    pages,
    outline: [
      ["Start", 0],
      ["Last", 2],
    ],
    catalog: `/OpenAction<<${script}>>`,
  });
  const { book } = await reading.open(lab.stage("links.pdf", bytes), asPdf());
  expect(book.chapterList).toMatchObject([
    { label: "Start", index: 0 },
    { label: "Last", index: 2 },
  ]);
  // Of the five links just the first two may become anchors, so there must be no third one.
  expect(await boxOf(reading, "a:nth-of-type(3)")).toBeUndefined();
  await clickOn(reading, "a:nth-of-type(2)");
  expect(await reading.next("link-clicked")).toMatchObject({ external: true, href: "https://example.org/" });
  await clickOn(reading, "a");
  expect((await reading.next("page-changed")).bookLocation).toMatchObject({
    chapterTitle: "Last",
    percentage: "1",
  });
  // The word is broken by a hyphen at the end of a line, "extra-" and "ordinary", and the search
  // has to find it joined.
  expect(await reading.call("doSearch", "extraordinary thing")).toHaveLength(1);
  expect(await reading.page.evaluate("window.hit")).toBeUndefined();

  // A position as stored by the app's reader for large files.
  const place = {
    text: "2",
    chapterDocIndex: "1",
    chapterHref: "title2",
    count: "0",
    percentage: String(2 / 3),
  };
  // The place has no cfi, so the index has to do. It counts from 0 and currentPage from 1: "1" is
  // page 2 of 3.
  await reading.call("goToPosition", JSON.stringify(place));
  expect((await reading.next("page-changed")).progress).toEqual({ currentPage: 2, totalPage: 3 });
});

it("shows what was looked for on a page that is higher than the window", async () => {
  const words = ["Opening", "Linked", "Listed", "Found"];
  // The four words stand at 300, 800, 1300 and 1800 from the top, far enough apart to tell which
  // of them a jump has brought up.
  const texts = words.map((text, i) => ({ text, x: 200, y: 300 + i * 500, size: 30 }));
  // Heights in a PDF count from the bottom. For "Linked" this gives 2000 - 270 - 500 = 1230, which
  // is 770 from the top and so 30 above the 800 where the word is written.
  const heightOf = (word: string) => 2000 - 270 - words.indexOf(word) * 500;
  const high: PdfPage = { texts, size: [600, 2000] };
  const first = { ...high, links: [{ x: 50, y: 100, page: 1, height: heightOf("Linked") }] };
  // The first entry names a page but no height, so its word has to be found on the page by the
  // title, without the number before it. The second has a height and a title that is not on the
  // page at all.
  const outline: [string, number, number?][] = [
    ["2. Found", 1],
    ["Part", 1, heightOf("Listed")],
  ];
  const reading = await openPage({ width: 1280 });
  const { book } = await reading.open(
    lab.stage("high.pdf", makePdf({ pages: [first, high, high], outline })),
    asPdf({ readerMode: "scroll" }),
  );
  // Lists the words whose tops lie between 20 and 300 in the window. The text "Opening" picks out
  // the frames that hold pages, visible or not.
  const inSight = () =>
    reading.page.evaluate(() =>
      [...document.querySelectorAll("iframe")]
        .filter((frame) => frame.contentDocument?.body.textContent?.includes("Opening"))
        .flatMap((frame) => {
          const outer = frame.getBoundingClientRect();
          return [...(frame.contentDocument?.querySelectorAll("p span") ?? [])].flatMap((word) => {
            const top = outer.top + (word.getBoundingClientRect().top * outer.height) / frame.clientHeight;
            return top > 20 && top < 300 ? [word.textContent?.trim()] : [];
          });
        }),
    );
  const arrived = async () => (await reading.next("page-changed")).bookLocation;

  await clickOn(reading, "a");
  // The entry without a height counts from the top of its page, so at "Linked", which is above
  // "Listed", it still gives the title. Further down, the second entry takes over, hence "Part"
  // for both jumps in the loop.
  expect(await arrived()).toMatchObject({ chapterDocIndex: "1", chapterTitle: "2. Found" });
  expect(await inSight()).toEqual(["Linked"]);
  for (const [entry, word] of [
    [1, "Listed"],
    [0, "Found"],
  ] as const) {
    const { index = 0, href = "", label = "" } = book.chapterList[entry] ?? {};
    await reading.call("goToChapter", index, href, label);
    expect((await arrived()).chapterTitle).toBe("Part");
    expect(await inSight()).toEqual([word]);
  }
  // All three pages hold the word once, so the third hit is on the last page, where no jump has
  // been yet. The query is in small letters and the word is not.
  const hits = await reading.call("doSearch", "listed");
  await reading.call("goToPosition", hits[2]?.cfi ?? "");
  await reading.call("highlightSearchNode", "listed", "");
  const { top } = await reading.next("hit-shown");
  expect(top).toBeGreaterThan(20);
  expect(top).toBeLessThan(300);
  expect(await inSight()).toEqual(["Listed"]);
});

it.each([
  ["below the page up to the end of its text", "two", [200, 790], "two three four five six seven"],
  ["above the page from the start of its text", " three", [200, 5], "one two"],
  ["beside the page up to the line at that height", "two", [399, 0], "two three four five six"],
] satisfies [string, string, Point, string][])(
  "selects with the pointer %s",
  async (_, word, [x, y], selected) => {
    const texts = linesAt(100, 300, ["one two three", "four five six", "seven"], 30);
    const reading = await openPage();
    await reading.open(lab.stage("lines.pdf", makePdf({ pages: [{ texts }] })), asPdf());
    // For " three" this is the space behind "two", so a selection drawn backwards from there ends
    // with "two".
    const [left, top] = await startOf(reading, word);
    const [, line] = await startOf(reading, "four");
    // The short move makes the press a drag before the pointer leaves the page. A y of 0 in the
    // table stands for the height of the line that starts with "four".
    await drag(reading, [left, top], [left + 5, top], [x, y || line]);
    // Line ends may come back as other white space than a single space, so runs of it are made
    // alike before comparing.
    expect((await reading.next("select-text")).selectedText.replace(/\s+/g, " ")).toBe(selected);
  },
);

/**
 * The sentence starts on the first page and ends with "here." on the second. What follows it
 * there, and the third page, must stay out of the selections.
 */
const broken = makePdf({
  pages: ["It goes on over the end of its page", "to here. And on.", "Not here."].map((text) => ({
    texts: [{ text, x: 100, y: 400, size: 20 }],
  })),
});

/** What is marked on the visible pages. */
const marked = ({ page }: Reading) =>
  page.evaluate(() =>
    [...document.querySelectorAll("iframe")]
      .filter(({ style }) => style.visibility === "visible")
      .flatMap((frame) => [...(frame.contentDocument?.querySelectorAll(".pavrik-note") ?? [])])
      .map((mark) => mark.textContent?.trim()),
  );

it.each(["single", "double", "scroll"] as const)(
  "selects over the end of a page, and shows the note on both (%s)",
  async (readerMode) => {
    const url = lab.stage("broken.pdf", broken);
    const reading = await openPage({ width: readerMode === "double" ? 1200 : 400 });
    await reading.open(url, asPdf({ readerMode }));
    const [left, top] = await startOf(reading, "goes");
    // With single pages the second one is visible only after the turn, and startOf looks at
    // visible frames alone, so the message has to come first. The leading space puts the end of
    // the drag right behind "here.".
    const onNextPage = async () => {
      if (readerMode === "single") await reading.next("page-changed");
      return startOf(reading, " And");
    };
    // Held at the edge, the pointer turns the page.
    const way: Point[] = readerMode === "single" ? [[left, 799]] : [];
    await drag(reading, [left, top], [left + 5, top], ...way, onNextPage);
    const { selectedText, range, bookLocation, position } = await reading.next("select-text");
    expect(selectedText).toBe("goes on over the end of its page to here.");
    // Both places name the page where the selection starts, though the drag ended on the next one.
    // One holds the index as a string, the other as a number.
    expect([bookLocation.chapterDocIndex, position.chapterDocIndex]).toEqual(["0", 0]);

    // Opening the book again drops what was drawn, so the marks below come from the stored range
    // alone.
    await reading.open(url, asPdf({ readerMode }));
    const note = { chapterIndex: 0, text: selectedText, range: JSON.stringify(range), notes: "Mine" };
    const record: NoteRecord = { ...note, key: "1", color: "background-#FEF3CD" };
    await reading.page.evaluate(`rendition.renderHighlighters(${JSON.stringify([record])}, () => {})`);
    if (readerMode === "single") {
      await expect.poll(() => marked(reading)).toEqual(["goes on over the end of its page"]);
      await reading.turn("next");
      await expect.poll(() => marked(reading)).toEqual(["to here."]);
    } else await expect.poll(() => marked(reading)).toEqual(["goes on over the end of its page", "to here."]);
    // One call has to clear both parts. With single pages it is made while the second page is
    // shown, although the note belongs to chapter 0.
    await reading.call("removeOneNote", "1", 0);
    await expect.poll(() => marked(reading)).toEqual([]);
  },
);

it("selects a word by two clicks in quick succession", async () => {
  const reading = await openPage();
  await reading.open(lab.stage("broken.pdf", broken), asPdf());
  // "page" is the last word of its page, so the selection must also stop there and not run on to
  // the next page.
  const [x, y] = await startOf(reading, "page");
  await quickClicks(reading.page, 2, x + 5, y);
  expect((await reading.next("select-text")).selectedText).toBe("page");
});

it("selects over the end of a page by keys, and back", async () => {
  const reading = await openPage();
  await reading.open(lab.stage("broken.pdf", broken), asPdf());
  const [x, y] = await startOf(reading, "page");
  await reading.page.mouse.click(x, y);
  // The second step crosses to the next page and the fourth comes back over the same border. A
  // message is awaited after every key, so the steps can't run together.
  for (const [key, selected] of [
    ["ArrowRight", "page"],
    ["ArrowRight", "page to"],
    ["ArrowRight", "page to here"],
    ["ArrowLeft", "page to"],
    ["ArrowLeft", "page"],
  ]) {
    await reading.page.keyboard.press(`Control+Shift+${key}`);
    expect((await reading.next("select-text")).selectedText).toBe(selected);
  }
});

it("completes a sentence that a finger has selected up to the end of its page", async () => {
  const reading = await openPage();
  await reading.open(lab.stage("broken.pdf", broken), asPdf());
  const session = await reading.page.context().newCDPSession(reading.page);
  await session.send("Emulation.setTouchEmulationEnabled", { enabled: true });
  // The touch goes down and up on the word first, so that the page knows of a finger before the
  // selection changes.
  const [x, y] = await startOf(reading, "goes");
  await session.send("Input.dispatchTouchEvent", { type: "touchStart", touchPoints: [{ x, y }] });
  await session.send("Input.dispatchTouchEvent", { type: "touchEnd", touchPoints: [] });
  // As the browser does for a word that is held, and then for a handle that is dragged to the end of the page.
  await reading.page.evaluate(async () => {
    const text = [...document.querySelectorAll("iframe")].find(
      ({ style }) => style.visibility === "visible",
    )?.contentDocument;
    const words = text?.querySelector("p span")?.firstChild;
    // In "It goes on" the offsets 3 and 7 enclose "goes"; the second round stretches the end to
    // the end of the text.
    for (const end of [7, words?.textContent?.length ?? 0]) {
      // The browser reports a changed selection later, not during the call. Listening before the
      // change and waiting after it keeps the two changes from being reported as one.
      const told = new Promise((resolve) =>
        text?.addEventListener("selectionchange", resolve, { once: true }),
      );
      if (words) text?.getSelection()?.setBaseAndExtent(words, 3, words, end);
      await told;
    }
  });
  expect((await reading.next("select-text")).selectedText).toBe("goes on over the end of its page");
  // The order matters: the part up to the page's end is posted first, then the page turns, and
  // then the whole sentence follows.
  await reading.next("page-changed");
  expect((await reading.next("select-text")).selectedText).toBe("goes on over the end of its page to here.");
});

it.each([
  ["a photo as it is", { pictureBox: [100, 300, 300, 300] }, 160],
  // Or its letters would stay dark.
  ["a scan like text", {}, 81],
  ["a photo that fills the page as it is", { pictureGrey: 60 }, 60],
  ["no white paper around a round photo", { pictureBox: [225, 140, 300, 300], isPictureRound: true }, 0],
  ["a round photo as it is", { pictureBox: [100, 290, 300, 300], isPictureRound: true }, 104],
  ["no white paper beside a rotated photo", { pictureBox: [370, 140, 270, 270], isPictureTilted: true }, 0],
] satisfies [string, PdfPage, number][])("shows %s on a dark page", async (_, picture, grey) => {
  // Each row adds to or replaces the plain picture of 50.
  const pages = [{ picture: 50, ...picture }];
  const reading = await openPage();
  const url = lab.stage("photo.pdf", makePdf({ pages }));
  await reading.open(url, asPdf({ isDarkMode: "yes", backgroundColor: "rgba(0,0,0,1)" }));
  // Takes a screenshot because colours may also be changed by styles, which canvas pixels would
  // not show. The browser decodes the one pixel, and its red byte stands for the grey.
  const colour = async () => {
    const shot = (await reading.page.screenshot({ clip: { x: 160, y: 380, width: 1, height: 1 } })).toString(
      "base64",
    );
    return reading.page.evaluate(async (data) => {
      const image = new Image();
      image.src = `data:image/png;base64,${data}`;
      await image.decode();
      const pen = document.createElement("canvas").getContext("2d");
      pen?.drawImage(image, 0, 0);
      return pen?.getImageData(0, 0, 1, 1).data[0] ?? 0;
    }, shot);
  };
  // An expected 160 accepts 141 to 179, and an expected 0 accepts anything below 20.
  await expect.poll(async () => Math.abs((await colour()) - grey), { timeout: 20_000 }).toBeLessThan(20);
});

it("asks for the notes of every scrolled page, reads only what it shows, and lets far pages go", async () => {
  const pages = Array.from({ length: 80 }, (_, i) => ({ ...plain(`Page ${i}`), picture: 1000 }));
  const bytes = makePdf({ pages });
  const reading = await openPage();
  await reading.open(lab.stage("large.pdf", bytes), asPdf({ readerMode: "scroll" }), {
    chapterDocIndex: "10",
  });
  // Opening has already used up the message for page 10, so the next one has to be that of the
  // page below it.
  expect((await reading.next("content-loaded")).bookLocation.chapterDocIndex).toBe("11");
  // An eighth of the file is the share of ten pages out of 80.
  expect(lab.served.get("/dav/large.pdf")).toBeLessThan(bytes.length / 8);

  // Far enough that the file is opened again on the way, to free memory.
  for (let page = 15; page < 60; page += 5) await reading.call("goToChapterDocIndex", page);
  await reading.call("goToChapterDocIndex", 70);
  await expect
    .poll(() => reading.call("getProgress"), { timeout: 60_000 })
    .toMatchObject({ currentPage: 71 });
  expect(await reading.call("visibleText")).toEqual(["Page 70"]);
  // Counts hidden canvases too. After eleven places in the book, canvases of pages left behind
  // must have been removed.
  expect(await reading.page.locator("canvas").count()).toBeLessThan(14);
  // Opening the file again starts another worker, so a single one shows that the former was ended.
  await expect.poll(() => reading.page.workers().length, { timeout: 20_000 }).toBe(1);
  expect(reading.messages.filter(({ event }) => event === "error")).toEqual([]);
});

/**
 * Made when the module loads, because the table of faulty files below is built before beforeAll
 * has run and so can't use the lab.
 */
const locked = makePdf({ pages: [plain("Secret")], password: "open" });
const scan = makePdf({ pages: [{ picture: 50 }, { picture: 50 }, { picture: 50 }] });
const cover = expect.stringMatching(/^data:image\/jpeg/);

it("takes in what a file says of itself, and knows a scan", async () => {
  const reading = await openPage();
  const told = makePdf({
    pages: [plain("Words"), plain("More words")],
    info: { Title: "Told", Author: "Ann", Subject: "Not scanned" },
  });
  for (const [bytes, expected] of [
    [told, { name: "Told", author: "Ann", description: "", page: 2, cover }],
    [scan, { name: "file", description: "scanned", cover }],
    [locked, { name: "file", description: "", cover: "" }],
  ] as const) {
    // The subject "Not scanned" must not get into the description, since that is where a scan is
    // marked. The locked file is still added, under its file name and without a cover.
    const [answer, ...rest] = await addBook(lab, reading, "file.pdf", bytes);
    // An answer that is no metadata becomes false and fails the comparison. The array has to match
    // in length as well, so a second answer would fail it too.
    expect([isMetadata(answer) && answer.bookInfo, ...rest]).toMatchObject([expected]);
  }
  await reading.open(lab.stage("locked.pdf", locked), asPdf({ password: "open" }));
  expect(await reading.call("visibleText")).toEqual(["Secret"]);
});

it.each([
  ["without its password", locked, "", engineErrorTexts.password],
  ["with a wrong password", locked, "shut", engineErrorTexts.password],
  ["that ends early", makePdf({ pages: [plain("Cut")] }).subarray(0, 90), "", engineErrorTexts.damaged],
  ["that is empty", new Uint8Array(), "", engineErrorTexts.damaged],
  ["without pages", makePdf({ pages: [] }), "", engineErrorTexts.damaged],
  [
    "with enormous pages",
    makePdf({ pages: [{ size: [1e6, 1e6] }, { size: [1e6, 1e6] }] }),
    "",
    engineErrorTexts.pageTooLarge,
  ],
])("says once what is wrong with a file %s", async (_, bytes, password, message) => {
  const reading = await openPage();
  const options = { ...defaultOptions, ...asPdf({ password, readerMode: "scroll" }) };
  // The event "never" doesn't come, so the wait goes on until an error rejects it. That also
  // catches an error that is posted after the book has opened.
  const opening = reading.open(lab.stage("faulty.pdf", bytes), options).then(() => reading.next("never"));
  await expect(opening).rejects.toThrow(message);
  // Time for a second message to turn up: two enormous pages in scroll mode could each complain.
  await reading.settled();
  expect(reading.messages.filter(({ event }) => event === "error")).toHaveLength(1);
});

it("converts pages into text: titles, no heads or numbers, and sentences that go on over a page's end", async () => {
  const filler = "Some words fill this line of the page from one edge to the other";
  // The head and the number differ from page to page, as in a real book, so they can't be
  // recognised by equal text alone.
  const page = (number: number, lines: string[]): PdfPage => ({
    texts: [
      { text: `Running head ${number}`, x: 200, y: 40, size: 9 },
      ...linesAt(60, 140, lines),
      { text: String(number), x: 300, y: 770 },
    ],
  });
  const first = page(7, [`${filler} again`, `${filler} and con-`]);
  // Added last but placed at 100, above the lines that start at 140, so the title comes first only
  // if the text is ordered by place.
  first.texts?.push({ text: "A title", x: 60, y: 100, size: 16 });
  const url = lab.stage(
    "text.pdf",
    makePdf({ pages: [first, page(8, [`tinue here. ${filler}`, "to the end."])] }),
  );
  const reading = await openPage();
  await reading.open(url, asPdf({ isConvertPDF: "yes" }));
  // "con-" and "tinue here." are joined, and the sentence stays with the page it began on. The
  // second page therefore starts after "here.".
  expect(await reading.call("chapterText")).toBe(`A title\n${filler} again ${filler} and continue here.`);
  expect(await boxOf(reading, "h2")).toBeDefined();
  await reading.turn("next");
  expect(await reading.call("chapterText")).toBe(`${filler} to the end.`);

  // With the higher value, the same letters of size 16 are no longer large enough for a title.
  await reading.open(url, asPdf({ isConvertPDF: "yes", titleSizeValue: "1.5" }));
  expect(await boxOf(reading, "h2")).toBeUndefined();
});

it("shows a scanned page as a picture until the app has its text, and says when there is none to be had", async () => {
  const url = lab.stage("scan.pdf", scan);
  const options = asPdf({
    isConvertPDF: "yes",
    isScannedPDF: "yes",
    ocrEngine: "external-engine",
    pdfPageCount: 3,
  });
  const reading = await openPage();
  await reading.open(url, options);
  expect((await reading.next("get-ocr-result")).index).toBe(0);
  expect(await boxOf(reading, "img")).toBeDefined();
  // A search must answer with nothing found and not wait for the text.
  expect(await reading.call("doSearch", "words")).toEqual([]);
  // Not awaited yet: the answer depends on the text that is sent below, so waiting here would
  // block the test.
  const spoken = reading.call("audioText");
  // The hyphen at the line's end joins "recog-" and "nised", the empty line parts two paragraphs,
  // and the lone 12 at the end is to be dropped like a page number.
  const data = JSON.stringify({
    event: "ocr-result",
    index: 0,
    text: "These words were recog-\nnised.\n\nSo were these.\n12",
  });
  await reading.page.evaluate(
    (text) => document.dispatchEvent(new MessageEvent("message", { data: text })),
    data,
  );
  expect(await spoken).toEqual(["These words were recognised.", "So were these."]);
  expect(await reading.visibleText()).toContain("So were these.");
  // Only the next page is requested ahead.
  await reading.settled();
  expect(reading.messages.filter(({ event }) => event === "get-ocr-result")).toMatchObject([
    { index: 0 },
    { index: 1 },
  ]);

  // This engine has no text to offer, and the error may arrive during opening or after it, so the
  // wait for "never" covers both.
  const unable = reading.open(url, { ...options, ocrEngine: "system-ocr", pdfPageCount: 0 });
  await expect(unable.then(() => reading.next("never"))).rejects.toThrow(engineErrorTexts.noText);
});

it.each(["no", "yes"] as const)(
  "shows a page again after the server was away (converted: %s)",
  async (isConvertPDF) => {
    // The conversion has sampled some pages of the file, but not these.
    const pages = Array.from({ length: 40 }, (_, i) => ({
      texts: [{ text: `${"so ".repeat(i % 7)}it was`, x: 100, y: 200 + 10 * i, size: 30 }],
      picture: 300,
    }));
    const address = lab.stage("away.pdf", makePdf({ pages }));
    const reading = await openPage();
    await reading.open(address, asPdf({ isConvertPDF }));
    // Lets reading ahead come to rest before the server is cut off, so that the failure belongs to
    // the jump below.
    await reading.settled();
    let isServed = false;
    // The handler looks at the flag on each request, so setting it to true brings the server back
    // without a new route.
    await reading.page.route(address, (route) => (isServed ? route.continue() : route.abort()));
    await reading.call("goToChapterDocIndex", 29);
    await expect(reading.next("page-changed")).rejects.toThrow(engineErrorTexts.notFound);
    isServed = true;
    await reading.settled();
    await reading.call("goToChapterDocIndex", 29);
    await reading.next("page-changed");
    // Page 29 has 29 % 7 = 1 "so " before "it was".
    expect(await reading.call("visibleText")).toEqual(["so it was"]);
    if (isConvertPDF === "yes") return;
    // An unpainted page is either blank or all black.
    await expect.poll(async () => (await inkOf(reading))?.left).toBeGreaterThan(50);
  },
);
