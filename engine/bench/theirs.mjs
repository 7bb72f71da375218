// The parser library's own view, measured in the same way.

import "foliate-js/view.js";

const wait = (time) => new Promise((resolve) => setTimeout(resolve, time));

const view = document.createElement("foliate-view");
view.style.cssText = "display:block;height:calc(100vh - 40px)";
document.body.append(view);

/** The time until the view reports its new position. Returns only after the view has finished its own work. */
async function after(act) {
  const begin = performance.now();
  // The listener is added before `act` runs, as the event may come while `act` is still pending.
  // The timer keeps running, but a rejection after the promise has resolved has no effect.
  const moved = new Promise((resolve, reject) => {
    setTimeout(() => reject(new Error("The view did not answer")), 60_000);
    view.addEventListener("relocate", () => resolve(performance.now() - begin), { once: true });
  });
  await act();
  return moved;
}

function open(url, css, cfi) {
  return after(async () => {
    await view.open(url);
    // A renderer without `setStyles` keeps its own look.
    view.renderer.setStyles?.(css);
    await (cfi ? view.goTo(cfi) : view.renderer.next());
  });
}

window.openAt = open;

window.bench = async (url, css, isSearching) => {
  const times = {};
  times["first page"] = await open(url, css);
  const turns = [];
  for (let i = 0; i < 10; i++) {
    turns.push(await after(() => (i < 5 ? view.next() : view.prev())));
  }
  // Ten turns were timed, so index 5 is the upper of the two middle values.
  times["page turn"] = turns.sort((a, b) => a - b)[5];
  await wait(400);
  times["jump to the middle"] = await after(() => view.goToFraction(0.5));
  const middle = view.lastLocation.cfi;
  await wait(400);
  if (!view.isFixedLayout) {
    times["new font size"] = await after(() =>
      view.renderer.setStyles(`${css} p{font-size:22px !important}`),
    );
  }
  if (!isSearching) return { times, middle };
  await wait(400);
  const from = performance.now();
  // The results are not used, but the search advances only as its generator is read, so the empty
  // loop has to run to the end.
  for await (const _ of view.search({ query: "elephant" }));
  times["search the whole book"] = performance.now() - from;
  return { times, middle };
};
