/*
 * Calls the wrapped console.error and checks both what reaches the earlier function, here a mock,
 * and what reaches the log file. The file is removed before each test, and logged() waits for the
 * queued writes before it reads.
 */
import { beforeAll, beforeEach, expect, it, vi } from "vitest";
import { documentDirectory, files } from "@/device/storage/files";
import { errorsWritten, installErrorLog } from "./errorLog";

const log = files.join(documentDirectory, "error.txt");
const shown = vi.fn();

beforeAll(() => {
  // The mock must be in place first, because installErrorLog keeps the function it finds and
  // passes the values on to it.
  console.error = shown;
  installErrorLog();
});
beforeEach(() => files.remove(log));

async function logged(): Promise<string> {
  await errorsWritten();
  return files.readText(log);
}

it("logs the arguments of console.error, also circular objects, and masks secrets", async () => {
  const cycle: Record<string, unknown> = {};
  cycle.self = cycle;
  const failure = new Error("boom");
  console.error(failure, { a: 1, password: "hidden" }, cycle, undefined, null);
  expect(shown).toHaveBeenLastCalledWith(failure, { a: 1, password: "hidden" }, cycle, undefined, null);
  const text = await logged();
  expect(text).toMatch(/^\[[^\]]+\] ERROR: Error: boom \{/);
  // The cycle makes JSON.stringify throw, so textOf falls back to String, which gives "[object
  // Object]".
  expect(text.slice(text.indexOf("{"))).toBe(
    '{\n  "a": 1,\n  "password": "***"\n} [object Object] undefined null\n',
  );
});

it("removes tokens from URLs", async () => {
  console.error(new Error("GET https://drive.example/list?access_token=t0ps3cret failed"));
  expect(await logged()).toMatch(/drive\.example(?!.*t0ps3cret)/);
});

it("keeps all entries of simultaneous errors, in order", async () => {
  for (let number = 0; number < 20; number++) console.error("error", number);
  const entries = (await logged()).trimEnd().split("\n");
  expect(entries.map((entry) => entry.split(" ").at(-1))).toEqual([...Array(20).keys()].map(String));
});

it("starts a new file when the log is larger than 1 MiB", async () => {
  // Exactly the limit: 1,048,576 is not greater than MAX_LOG_SIZE, so "fits" is appended. That
  // makes the file larger, and "new" replaces it.
  await files.write(log, "x".repeat(1_048_576));
  console.error("fits");
  expect(await logged()).toMatch(/^x+\[.*fits\n$/);
  console.error("new");
  expect(await logged()).toMatch(/^\[[^\]]+\] ERROR: new\n$/);
});

it("reports a failed write only to the console", async () => {
  // A folder at the log's path makes the write fail.
  await files.makeFolder(log);
  console.error("lost");
  await errorsWritten();
  expect(shown.mock.lastCall?.[0]).toBe("Failed to write to log file:");
});
