/*
 * Checks importOnce with a clock that stands still: a second arrival at the same moment is
 * dropped, one 60 seconds later is imported again.
 */
import { expect, it, vi } from "vitest";
import { importFiles } from "./importFiles";
import { importOnce } from "./incomingLinks";

// Needed only to load incomingLinks.ts. importOnce does not use the router.
vi.mock("expo-router", () => ({}));
vi.mock("./importFiles", () => ({ importFiles: vi.fn(async () => {}) }));

it("imports a file once that arrives twice, and again when it is opened later", () => {
  const now = vi.spyOn(Date, "now").mockReturnValue(1_000_000);
  importOnce("content://books/1");
  importOnce("content://books/1");
  expect(importFiles).toHaveBeenCalledTimes(1);
  now.mockReturnValue(1_060_000);
  importOnce("content://books/1");
  expect(importFiles).toHaveBeenCalledTimes(2);
});
