// Runs in the engine's page and turns every page of a book through the operations that the app uses.

import "../main";
import { makeFeatures } from "../features";
import { nextTask } from "../nextTask";
import { engineErrorTexts } from "../protocol";
import { defaultOptions, startLocation } from "../test/options";
import { Witness } from "./witness.mjs";

/** More pages than any book has: the turns go in a circle. */
const mostPages = 50_000;

let reader;
makeFeatures.push((opened) => {
  reader = opened;
  return {};
});

const messages = [];
let hear = () => {};
window.ReactNativeWebView = {
  postMessage: (text) => {
    messages.push(JSON.parse(text));
    hear();
  },
};
const named = (list, event) => list.filter((message) => message.event === event);
const extensionOf = (url) => url.slice(url.lastIndexOf(".") + 1);

/** Returns the messages posted in answer to a command. */
async function command(name, ...values) {
  messages.length = 0;
  console.debug("alive");
  await window.rendition[name](...values);
  await window.rendition.getProgress();
  await nextTask();
  return [...messages];
}

/** Returns the error message if the book can't be opened. */
async function open(url, { mode, sheets, isPainting }) {
  const options = { ...defaultOptions, format: extensionOf(url).toUpperCase(), readerMode: mode };
  messages.length = 0;
  await new Promise((resolve) => {
    hear = () => ["book-inited", "error"].includes(messages.at(-1).event) && resolve();
    window.Pavrik.BookHelper.initMobileBook(url, options);
  });
  if (named(messages, "error").length) return named(messages, "error")[0].message;
  if (!isPainting)
    for (const section of reader.book.sections) if (section.paint) section.paint = async () => undefined;
  await command("setStyle", sheets[reader.book.layout]);
  const posted = await command("goToPosition", JSON.stringify(startLocation));
  // An error about a page that can't be painted is posted in addition to the usual messages.
  const refusals = named(posted, "error").filter(({ message }) => message !== engineErrorTexts.pageDamaged);
  const answers = [...named(posted, "page-changed"), ...refusals];
  if (answers.length !== 1) throw new Error(`${answers.length} answers to the opening`);
  return answers[0].message;
}

async function takeIn(url) {
  messages.length = 0;
  await window.Pavrik.BookHelper.addMobileBook(
    url,
    `book.${extensionOf(url)}`,
    extensionOf(url),
    "",
    0,
    "",
    "",
  );
  const answers = [...named(messages, "metadata"), ...named(messages, "error")];
  if (answers.length !== 1) throw new Error(`${answers.length} answers to the import`);
  return { refused: answers[0].message };
}

async function pageThrough(url, way) {
  const refused = await open(url, way);
  if (refused) return { refused };
  // The pages beside the first one may be loaded a moment later.
  await new Promise((resolve) => setTimeout(resolve, 200));
  await command("getProgress");
  const witness = new Witness(reader);
  const faults = [];
  let pages = 0;

  const turn = async (step) => {
    const posted = await command(step > 0 ? "next" : "prev");
    for (const { error } of named(posted, "error")) faults.push(`error after ${placeName()}: ${error}`);
    return named(posted, "page-changed")[0];
  };
  const read = async (step, goesOn) => {
    for (let before; pages++ < mostPages && goesOn(); ) {
      const isEmpty = !(await witness.look());
      if (isEmpty && before && witness.isAmidText()) faults.push(`blank page at ${placeName()}`);
      const now = await turn(step);
      if (!now) return;
      const isSame = before?.bookLocation.chapterDocIndex === now.bookLocation.chapterDocIndex;
      const [from, to] = [before?.progress.currentPage, now.progress.currentPage];
      if (isSame && (to - from) * step < 0) faults.push(`page ${to} follows ${from} at ${placeName()}`);
      before = now;
    }
    if (pages > mostPages) faults.push(`no end at ${placeName()}`);
  };

  if (way.step < 0) {
    await command("goToPercentage", 1);
    for (let i = 0; i < 100 && (await turn(1)); i++);
  }
  await read(way.step, () => true);
  // Documents outside the reading order, and those that were skipped, must not have any visible content.
  for (const [index, { isAside }] of reader.book.sections.entries()) {
    if (witness.knows(index) && !isAside) continue;
    await command("goToChapterDocIndex", index);
    if (isAside) await read(1, () => reader.place.section === index);
    else witness.noteHidden(reader.view);
  }
  const { lost, ...counts } = await witness.compare();
  return { pages, ...counts, faults: [...lost, ...faults] };
}

function placeName() {
  return `document ${reader.place.section}, offset ${reader.place.offset}`;
}

/** Imports and opens a damaged book, and goes to some of its pages. */
async function leaf(url, way) {
  await takeIn(url);
  const refused = await open(url, way);
  if (refused) return { refused };
  const moves = [0, 0.5, 1].flatMap((share) => [
    ["goToPercentage", share],
    ...["next", "next", "nextChapter", "prev", "prev", "prevChapter", "next"].map((name) => [name]),
  ]);
  const chapters = Array.from({ length: Math.min(40, reader.book.sections.length) }, (_, index) => [
    ["goToChapterDocIndex", index],
    ["prev"],
  ]);
  for (const move of [...moves, ...chapters.flat()]) {
    // A page that can't be displayed may post one error.
    const posted = await command(...move).catch(() => []);
    if (named(posted, "error").length > 1) throw new Error(`Several errors for ${move}`);
  }
  return {};
}

window.soak = { open, takeIn, pageThrough, leaf };
