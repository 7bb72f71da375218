// Long work on the screen's thread, in pieces between which the screen is drawn.

const LONGEST_PIECE = 12;
const AT_ONCE = 500;
let pieceStart = 0;

/** Lets the screen be drawn, if it has waited long enough. */
export async function breathe(): Promise<void> {
  if (Date.now() - pieceStart < LONGEST_PIECE) return;
  await new Promise((resolve) => setTimeout(resolve, 0));
  pieceStart = Date.now();
}

export async function inSlices<Item>(items: Iterable<Item>, work: (item: Item) => unknown): Promise<void> {
  let count = 0;
  for (const item of items) {
    if (count++ % AT_ONCE === 0) await breathe();
    work(item);
  }
}

/** The texts of all items with commas between them. A long list is not joined in one go. */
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
