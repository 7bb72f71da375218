import { beforeAll, beforeEach, expect, it, vi } from "vitest";
import { documentDirectory, files } from "@/device/storage/files";
import { errorsWritten, installErrorLog } from "./errorLog";

const log = files.join(documentDirectory, "error.txt");
const shown = vi.fn();

beforeAll(() => {
  console.error = shown;
  installErrorLog();
});
beforeEach(() => files.remove(log));

async function logged(): Promise<string> {
  await errorsWritten();
  return files.readText(log);
}

it("writes what an error call says, also when it holds itself, and blanks what is secret", async () => {
  const cycle: Record<string, unknown> = {};
  cycle.self = cycle;
  const failure = new Error("boom");
  console.error(failure, { a: 1, password: "hidden" }, cycle, undefined, null);
  expect(shown).toHaveBeenLastCalledWith(failure, { a: 1, password: "hidden" }, cycle, undefined, null);
  const text = await logged();
  expect(text).toMatch(/^\[[^\]]+\] ERROR: Error: boom \{/);
  expect(text.slice(text.indexOf("{"))).toBe(
    '{\n  "a": 1,\n  "password": "***"\n} [object Object] undefined null\n',
  );
});

it("leaves the token of an address out", async () => {
  console.error(new Error("GET https://drive.example/list?access_token=t0ps3cret failed"));
  expect(await logged()).toMatch(/drive\.example(?!.*t0ps3cret)/);
});

it("keeps every entry of errors that come at once, in their order", async () => {
  for (let number = 0; number < 20; number++) console.error("error", number);
  const entries = (await logged()).trimEnd().split("\n");
  expect(entries.map((entry) => entry.split(" ").at(-1))).toEqual([...Array(20).keys()].map(String));
});

it("starts the file afresh once it is larger than a mebibyte", async () => {
  await files.write(log, "x".repeat(1_048_576));
  console.error("fits");
  expect(await logged()).toMatch(/^x+\[.*fits\n$/);
  console.error("new");
  expect(await logged()).toMatch(/^\[[^\]]+\] ERROR: new\n$/);
});

it("tells of a failed write only on the screen", async () => {
  await files.makeFolder(log);
  console.error("lost");
  await errorsWritten();
  expect(shown.mock.lastCall?.[0]).toBe("Failed to write to log file:");
});
