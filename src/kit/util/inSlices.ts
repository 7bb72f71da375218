// Splits long work on the JavaScript thread into short slices, so that the app can render and react in between.

const LONGEST_PIECE = 12;
const AT_ONCE = 500;
let pieceStart = 0;

/** Yields to the event loop if the current slice has taken too long. */
export async function yieldToScreen(): Promise<void> {
  if (Date.now() - pieceStart < LONGEST_PIECE) return;
  await new Promise((resolve) => setTimeout(resolve, 0));
  pieceStart = Date.now();
}

export async function inSlices<Item>(items: Iterable<Item>, work: (item: Item) => unknown): Promise<void> {
  let count = 0;
  for (const item of items) {
    if (count++ % AT_ONCE === 0) await yieldToScreen();
    work(item);
  }
}

/** Like `join(",")` for the items' texts, in slices. */
export async function joinInSlices<Item>(
  items: Iterable<Item>,
  textOf: (item: Item) => string,
): Promise<string> {
  const joined: string[] = [];
  let some: string[] = [];
  await inSlices(items, (item) => {
    if (some.push(textOf(item)) < AT_ONCE) return;
    joined.push(some.join(","));
    some = [];
  });
  if (some.length > 0) joined.push(some.join(","));
  return joined.join(",");
}
