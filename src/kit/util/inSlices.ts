// Splits long work on the JavaScript thread into short slices, so that the app can render and react in between.

const MAX_SLICE_TIME = 12;
const BATCH_SIZE = 500;
let sliceStart = 0;

/** Yields to the event loop if the current slice has taken too long. */
export async function yieldToScreen(): Promise<void> {
  if (Date.now() - sliceStart < MAX_SLICE_TIME) return;
  await new Promise((resolve) => setTimeout(resolve, 0));
  sliceStart = Date.now();
}

export async function inSlices<Item>(items: Iterable<Item>, work: (item: Item) => unknown): Promise<void> {
  let count = 0;
  for (const item of items) {
    if (count++ % BATCH_SIZE === 0) await yieldToScreen();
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
    if (some.push(textOf(item)) < BATCH_SIZE) return;
    joined.push(some.join(","));
    some = [];
  });
  if (some.length > 0) joined.push(some.join(","));
  return joined.join(",");
}
