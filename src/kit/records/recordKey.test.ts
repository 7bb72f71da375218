import { expect, test } from "vitest";
import { createKey } from "./recordKey";

test("keys are creation times, yet never the same, also when the clock goes back", () => {
  const now = Date.now() + 60_000;
  const keys = [createKey(now), createKey(now), createKey(now - 5_000), createKey(now + 10)];

  expect(keys).toEqual([now, now + 1, now + 2, now + 10].map(String));
});
