/*
 * Plays gestures to a `DrawnTurn` on fake timers and checks which pages became visible, in which
 * order. `open` supplies a simulated layer and engine that share one state: the page, the picture
 * of it and the position of the snapshot. Their delays let gestures arrive in the middle of a
 * turn, and running all timers brings each turn to its end. The last test calls `settle` directly.
 */
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { DrawnTurn, type TurnLayer } from "./drawnTurn";
import { turnStyles } from "./turnStyles";

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

const after = (time: number) => new Promise<void>((resolve) => setTimeout(resolve, time));

/** A book with three pages and a slow engine. `seen` lists every page that became visible, in order. */
function open(kind: keyof typeof turnStyles, { page = 2, isRightToLeft = false, hasPicture = true } = {}) {
  // A `share` of null means that no snapshot is shown.
  const now = { page, picture: 0, share: null as number | null, turns: 0, seen: [page] };
  const look = () => {
    // Only at 0 does the snapshot hide the page completely. At any other value the page beneath
    // counts as seen.
    const inView = now.share === 0 ? now.picture : now.page;
    if (inView !== now.seen.at(-1)) now.seen.push(inView);
  };
  const hold = (share: number | null) => {
    now.share = share;
    look();
  };
  const layer: TurnLayer = {
    width: () => 400,
    take: async () => {
      await after(40);
      // Copies the page as it is after the delay, so a picture taken too early or too late would
      // show up in `seen`.
      now.picture = now.page;
      return hasPicture;
    },
    cover: async () => hold(0),
    hold,
    glide: ({ to, duration }) => after(duration).then(() => hold(to)),
    uncover: () => hold(null),
  };
  const turn = async (step: number) => {
    await after(100);
    // Counts attempts, including those that find no page.
    now.turns += 1;
    const isPossible = now.page + step >= 1 && now.page + step <= 3;
    if (isPossible) now.page += step;
    look();
    return isPossible;
  };
  return { now, drawn: new DrawnTurn(turnStyles[kind], layer, { isRightToLeft: () => isRightToLeft, turn }) };
}

// With a width of 400, an overlay turns beyond 140 or when faster than 700, so 120 comes back and
// 160 turns. A curl needs 200 after a quarter of a second more: 160 comes back, but a fling of
// 1000 makes it 410.
it.each([
  ["overlay", "let go at 30 % comes back", {}, [-40, -120], 0, [2, 3, 2]],
  ["overlay", "let go at 40 % turns", {}, [-40, -160], 0, [2, 3]],
  ["overlay", "flung turns", {}, [-40], -800, [2, 3]],
  ["overlay", "to the right turns back", {}, [40, 200], 0, [2, 1]],
  [
    "overlay",
    "to the right turns on in a book from the right",
    { isRightToLeft: true },
    [40, 200],
    0,
    [2, 3],
  ],
  ["overlay", "that changes its mind shows no page on the other side", {}, [-40, 200], 900, [2, 3, 2]],
  ["overlay", "without a picture still turns", { hasPicture: false }, [-40, -160], 0, [2, 3]],
  ["mimical", "let go at 40 % comes back", {}, [-40, -160], 0, [2, 3, 2]],
  ["mimical", "flung at 40 % turns", {}, [-40, -160], -1_000, [2, 3]],
] as const)("%s: a drag %s", async (kind, _, book, way, velocity, seen) => {
  const { now, drawn } = open(kind, book);
  for (const distance of way) {
    drawn.drag({ distance });
    // Longer than the 40 ms for the picture and the 100 ms for the turn together, so the next
    // distance moves a snapshot that is already in place.
    await vi.advanceTimersByTimeAsync(200);
  }
  drawn.drag({ distance: way.at(-1) ?? 0, velocity });
  await vi.runAllTimersAsync();
  expect([now.seen, now.page, now.share]).toEqual([seen, seen.at(-1), null]);
});

// The engine is asked once and finds no page after 3. Turning back regardless would end on page 2.
it("takes nothing back after a cancelled drag at the end of the book", async () => {
  const { now, drawn } = open("overlay", { page: 3 });
  drawn.drag({ distance: -60 });
  drawn.drag({ distance: -60, velocity: 0 });
  await vi.runAllTimersAsync();
  expect([now.seen, now.turns]).toEqual([[3], 1]);
});

it.each([
  ["overlay", "swipes", [1, 2, 3]],
  ["overlay", "taps", [1, 2]],
  ["mimical", "swipes", [1, 2, 3]],
  ["mimical", "taps", [1, 2, 3]],
] as const)("%s: two %s before the first page has come show the pages in order", async (kind, by, seen) => {
  const { now, drawn } = open(kind, { page: 1 });
  for (const _ of [1, 2]) {
    if (by === "taps") drawn.request(1);
    else {
      // In the second swipe this event is ignored, because a turn is running and no finger is
      // held. The release then counts as a flick and is queued.
      drawn.drag({ distance: -50 });
      drawn.drag({ distance: -150, velocity: -2_000 });
    }
  }
  await vi.runAllTimersAsync();
  expect([now.seen, now.share]).toEqual([seen, null]);
});

// 160 of 400 is 72 degrees, and 8 ms for each makes 576. Flung on, 108 degrees remain: 864 less
// 100 is 764. The last case falls below the minimum of 350.
it.each([
  [{ distance: 160, velocity: 0 }, 0, 576],
  [{ distance: 160, velocity: 1_000 }, 1, 764],
  [{ distance: 390, velocity: 9_000 }, 1, 350],
])("lets a curl that was let go as %o settle to %i in %i ms", (release, to, duration) => {
  expect(turnStyles.mimical.settle({ ...release, width: 400 })).toMatchObject({
    to,
    duration: expect.closeTo(duration),
  });
});
