/*
 * Runs `DriveHttp` against a small server that each case starts and stops again when it finishes.
 * One test reads back what an upload sent; the other has the server refuse requests and compares
 * the delays that `send` passed to `setTimeout`.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import { cacheDirectory, files } from "@/device/storage/files";
import { formOf, startSmallServer } from "../../../test/servers/frame";
import { DriveHttp } from "./driveHttp";

test("a byte range of a file goes up as a form that a server can read", async ({ onTestFinished }) => {
  const server = await startSmallServer(async (request) => {
    const parts = (await formOf(request)).map(({ name, filename, bytes }) => [name, filename, String(bytes)]);
    return { body: parts };
  });
  onTestFinished(() => server.stop());
  const path = files.join(cacheDirectory, "digits");
  await files.write(path, "0123456789");

  const reply = await new DriveHttp().upload(path, {
    url: server.url,
    method: "POST",
    range: { offset: 2, length: 5 },
    form: { field: "file", filename: '书 "1".epub', fields: { dir: "bücher" } },
  });

  expect(reply.json()).toEqual([
    ["dir", "", "bücher"],
    ["file", '书 "1".epub', "23456"],
  ]);
});

// The date is long past, so its pause is 0. 3600 seconds exceed `LONGEST_PAUSE`, so that request
// fails without a repeat.
test.each([
  ["429", { status: 429 }, [2, 4]],
  ["429 for some seconds", { status: 429, headers: { "retry-after": "7" } }, [7, 7]],
  ["429 until then", { status: 429, headers: { "retry-after": "Sun, 06 Nov 1994 08:49:37 GMT" } }, [0, 0]],
  ["503 for some seconds", { status: 503, headers: { "retry-after": "30" } }, [30, 30]],
  ["503", { status: 503 }, []],
  ["429 for an hour", { status: 429, headers: { "retry-after": "3600" } }, []],
])("after %s the pauses are right", async (_name, refusal, seconds) => {
  // Two refusals, then success: a request that is repeated records exactly two pauses.
  let left = 2;
  const server = await startSmallServer(() => (left-- > 0 ? refusal : {}));
  onTestFinished(() => server.stop());
  const timers = vi.spyOn(globalThis, "setTimeout");
  onTestFinished(() => timers.mockRestore());

  const answer = new DriveHttp(1, undefined, 1e-6).send({ url: server.url });

  if (seconds.length > 0) await answer;
  else await expect(answer).rejects.toThrow(`status ${refusal.status}`);
  // With the factor 1e-6 a pause of 2000 ms becomes 0.002, and times 1000 that is 2, the seconds
  // in the table. The time limits, 60000 ms here, are filtered out.
  const pauses = timers.mock.calls.flatMap(([, delay = 1]) => (delay < 1 ? Math.round(delay * 1_000) : []));
  expect(pauses).toEqual(seconds);
});
