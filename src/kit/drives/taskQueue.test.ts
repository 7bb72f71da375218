/*
 * Each task's promise is settled by hand, so the counts can be checked while tasks are still
 * running. `fill` adds the tasks and gathers an `ends` entry when one starts, so the length of
 * `ends` tells how many have begun.
 */
import { expect, test, vi } from "vitest";
import { retryOperation, TaskQueue } from "./taskQueue";

function fill(queue: TaskQueue, count: number) {
  const ends: (() => void)[] = [];
  const results = Array.from({ length: count }, (_, number) =>
    queue.addTask(() => new Promise<number>((resolve) => ends.push(() => resolve(number)))),
  );
  return { ends, results };
}

test("runs so many at once, in order, and goes on after an error", async () => {
  const queue = new TaskQueue(2);
  const failed = queue.addTask(() => Promise.reject(new Error("broken")));
  const { ends, results } = fill(queue, 3);
  await expect(failed).rejects.toThrow("broken");
  // Number 0 took the second place, and the rejection freed the first for number 1, so number 2
  // waits. A rejection counts as completed but leaves the latch alone.
  expect(queue.getStats()).toEqual({ total: 4, completed: 1, pending: 1, running: 2, hasFailedTasks: false });
  ends[1]?.();
  expect(await results[1]).toBe(1);
  ends[2]?.();
  expect(await results[2]).toBe(2);
});

test.each([
  ["the latch", (queue: TaskQueue) => Object.assign(queue, { hasFailedTasks: true })],
  ["clearing", (queue: TaskQueue) => queue.clearQueue()],
])("%s releases what waits and lets what runs end", async (_name, stop) => {
  const queue = new TaskQueue(1);
  const { ends, results } = fill(queue, 3);
  stop(queue);
  ends[0]?.();
  expect(await Promise.all(results)).toEqual([0, undefined, undefined]);
  expect(ends).toHaveLength(1);
});

test("three retries wait 2, 4 and 8 seconds before the latch is set", async ({ onTestFinished }) => {
  vi.useFakeTimers({ now: 0 });
  onTestFinished(() => void vi.useRealTimers());
  const queue = new TaskQueue(1);
  const times: number[] = [];
  // `push` returns the new length, which is never below 0, so every attempt reports failure.
  const result = retryOperation(queue, 3, async () => times.push(Date.now()) < 0);
  await vi.runAllTimersAsync();
  expect([await result, times, queue.hasFailedTasks]).toEqual([false, [0, 2_000, 6_000, 14_000], true]);
});
