import { expect, test } from "vitest";
import { createKey } from "./recordKey";

test("keys are creation times and unique, even if the clock is set back", () => {
  const now = Date.now() + 60_000;
  const keys = [createKey(now), createKey(now), createKey(now - 5_000), createKey(now + 10)];

  expect(keys).toEqual([now, now + 1, now + 2, now + 10].map(String));
});
