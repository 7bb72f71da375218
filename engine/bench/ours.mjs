// This engine's side of the benchmark. It runs inside the page and is loaded before the
// engine, like the app's own scripts.

let hear = () => {};
let saved;
window.ReactNativeWebView = { postMessage: (text) => hear(JSON.parse(text)) };

const options = {
  readerMode: "single",
  animation: "none",
  textOrientation: "default",
  textRules: [],
  charset: "",
  parserRegex: "",
};
const start = { chapterDocIndex: 0, count: 0, percentage: "0", isFirst: true };

function after(event, act) {
  return new Promise((resolve, reject) => {
    const begin = performance.now();
    hear = (message) => {
      if (message.event === "error") reject(new Error(message.error));
      saved = message.bookLocation ?? saved;
      if (message.event === event) resolve(performance.now() - begin);
    };
    act();
  });
}

const wait = (time) => new Promise((resolve) => setTimeout(resolve, time));

/** Opens a book as the app does. Returns the time until the page at the saved place is displayed. */
async function open(url, css, location = start) {
  const format = url.split(".").pop().toUpperCase();
  const parse = await after("book-inited", () =>
    window.Pavrik.BookHelper.initMobileBook(url, { ...options, format, bookLocation: location }),
  );
  const show = await after("page-changed", () => {
    window.rendition.setStyle(css);
    window.rendition.goToPosition(JSON.stringify(location));
  });
  return parse + show;
}

window.openAt = open;

window.bench = async (url, css, isSearching) => {
  const times = {};
  times["first page"] = await open(url, css);
  const { rendition } = window;
  const turns = [];
  // Five pages forward and five back, since some books are short.
  for (let i = 0; i < 10; i++) {
    const turned = after("page-changed", i < 5 ? rendition.next : rendition.prev);
    // The engine answers in order: if there is no new page by then, this is an end of the book.
    const time = await Promise.race([turned, rendition.getProgress().then(() => undefined)]);
    if (time !== undefined) turns.push(time);
  }
  times["page turn"] = turns.sort((a, b) => a - b)[turns.length >> 1];
  await wait(400);
  times["jump to the middle"] = await after("page-changed", () => rendition.goToPercentage(0.5));
  const middle = saved;
  await wait(400);
  times["new font size"] = await after("page-changed", () => {
    rendition.setStyle(`${css} p{font-size:22px !important}`);
    rendition.goToPosition(JSON.stringify(middle));
  });
  if (!isSearching) return { times, middle };
  await wait(400);
  const begin = performance.now();
  await rendition.doSearch("elephant");
  times["search the whole book"] = performance.now() - begin;
  return { times, middle };
};
