// The engine's side of the measurements, run inside its page. Loaded before the engine, as the app is.

let hear = () => {};
window.ReactNativeWebView = { postMessage: (text) => hear(JSON.parse(text)) };

const options = {
  format: "EPUB",
  readerMode: "single",
  animation: "none",
  textOrientation: "default",
  textRules: [],
};
const start = { chapterDocIndex: 0, count: 0, percentage: "0", isFirst: true };

function after(event, act) {
  return new Promise((resolve, reject) => {
    const begin = performance.now();
    hear = (message) => {
      if (message.event === "error") reject(new Error(message.error));
      if (message.event === event) resolve(performance.now() - begin);
    };
    act();
  });
}

const wait = (time) => new Promise((resolve) => setTimeout(resolve, time));

window.bench = async (url, css, isSearching) => {
  const times = {};
  const parse = await after("book-inited", () => window.Pavrik.BookHelper.initMobileBook(url, options));
  const { rendition } = window;
  rendition.setStyle(css);
  times["first page"] =
    parse + (await after("page-changed", () => rendition.goToPosition(JSON.stringify(start))));
  const turns = [];
  for (let i = 0; i < 10; i++) turns.push(await after("page-changed", () => rendition.next()));
  times["page turn"] = turns.sort((a, b) => a - b)[5];
  await wait(400);
  times["to the middle"] = await after("page-changed", () => rendition.goToPercentage(0.5));
  await wait(400);
  times["new font size"] = await after("page-changed", () => {
    rendition.setStyle(`${css} p{font-size:22px !important}`);
    rendition.goToPosition(JSON.stringify({ percentage: "0.5" }));
  });
  if (!isSearching) return times;
  await wait(400);
  const begin = performance.now();
  await rendition.doSearch("elephant");
  times["search the whole book"] = performance.now() - begin;
  return times;
};
