// Long work on the screen's thread, in pieces between which the screen is drawn.

const LONGEST_PIECE = 12;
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
    if (count++ % 500 === 0) await breathe();
    work(item);
  }
}
