/*
 * Tests that large bodies are taken in turns, first through a running server and then on
 * `LargeTurns` alone. The server test leaves one upload half sent and watches who else gets an
 * answer. The other two hand `take` a made-up call that keeps the `onEnd` callback, so that the
 * test decides when a turn ends, and fake timers let minutes pass at once.
 */
import { request } from "node:http";
import { text } from "node:stream/consumers";
import { afterEach, expect, it, onTestFinished, vi } from "vitest";
import { startTestServer, TestDevice } from "../../test/account/testServer";
import { LargeTurns } from "./largeTurns";

afterEach(() => vi.useRealTimers());

it("takes one large body of an account at a time, and that of another beside it", async () => {
  const server = await startTestServer();
  onTestFinished(server.stop);
  const phone = await new TestDevice(server, "phone").signIn("ann@example.org");
  const tablet = await new TestDevice(server, "tablet").signIn("ann@example.org");
  const other = await new TestDevice(server, "other").signIn("bob@example.org");
  const path = "pro/thirdparty/update_sync_data";
  // 2,500,012 bytes, above the 2 MB (2,097,152) up to which `take` lets a body through without a
  // turn.
  const body = JSON.stringify({ books: "x".repeat(2_500_000) });

  const slow = request(`${server.url}/api/v1/${path}`, {
    method: "POST",
    headers: { authorization: `Bearer ${phone.accessToken}`, "content-length": body.length },
  });
  const answered: string[] = [];
  const first = new Promise<string>((done) => {
    slow.on("response", (reply) => void text(reply).then(done));
  }).then((reply) => answered.push(`phone ${JSON.parse(reply).code}`));
  await new Promise((done) => slow.write(body.slice(0, 1_000), done));
  // The server has begun with it when it has answered what was sent later.
  await phone.post("member/user/get_info");

  const second = tablet.post(path, { notes: body }).then(({ code }) => answered.push(`tablet ${code}`));
  for (let round = 0; round < 3; round++) expect((await other.post(path, { books: body })).code).toBe(200);
  expect(answered).toEqual([]);
  slow.end(body.slice(1_000));
  await Promise.all([first, second]);
  expect(answered).toEqual(["phone 200", "tablet 200"]);
});

it("refuses who has waited too long, and gives a turn back when its caller has left", async () => {
  vi.useFakeTimers();
  const turns = new LargeTurns();
  const leave: (() => void)[] = [];
  const call = { onEnd: (run: () => void) => leave.push(run), isMoving: false, moved: 0, hangUp: vi.fn() };
  // Two of 60,000,000 together exceed `LARGEST_BODY` (104,857,600), so bob has to wait although
  // his account is another.
  const take = (account: string) => turns.take(call, account, 6e7);
  await take("ann");
  // Attached before the clock moves, since the refusal comes during the advance and would
  // otherwise be unhandled.
  const late = expect(take("bob")).rejects.toMatchObject({ code: 429 });
  await vi.advanceTimersByTimeAsync(60_000);
  await late;
  const next = take("bob");
  leave[0]?.();
  await next;
});

it("hangs up on who is slow while others wait, and on nobody else", async () => {
  vi.useFakeTimers();
  const turns = new LargeTurns();
  const begin = (account: string, isMoving: boolean) => {
    let end = () => {};
    const hangUp = vi.fn(() => end());
    const onEnd = (run: () => void) => {
      end = run;
    };
    const call = { onEnd, isMoving, moved: 0, hangUp };
    return { call, turn: turns.take(call, account, 6e7) };
  };
  const slow = begin("ann", true);
  await slow.turn;
  // Far too slow by now, as 0 < 250,000 * (120 - 20), but nobody is waiting.
  await vi.advanceTimersByTimeAsync(120_000);
  expect(slow.call.hangUp).not.toHaveBeenCalled();
  const next = begin("bob", true);
  await vi.advanceTimersByTimeAsync(1_000);
  await next.turn;
  expect(slow.call.hangUp).toHaveBeenCalledOnce();

  // One that is fast enough, and then one that waits for the server's own work.
  const third = begin("cem", false);
  // After 50 seconds 13,000,000 have moved, and 250,000 * (50 - 20) = 7,500,000 are demanded. Ten
  // seconds more and cem would be refused.
  for (let second = 0; second < 50; second++) {
    next.call.moved += 260_000;
    await vi.advanceTimersByTimeAsync(1_000);
  }
  expect(next.call.hangUp).not.toHaveBeenCalled();
  next.call.hangUp();
  await third.turn;
  void begin("dee", true).turn;
  // While `isMoving` is false no second counts, so the demand stays at 250,000 * (0 - 20), below
  // zero.
  await vi.advanceTimersByTimeAsync(50_000);
  expect(third.call.hangUp).not.toHaveBeenCalled();
  third.call.hangUp();
});
