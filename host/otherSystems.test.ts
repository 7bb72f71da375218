// What only happens on Windows or a Mac, with such paths, names and errors.

import { win32 } from "node:path";
import { expect, it, vi } from "vitest";
import { drives, parentOf } from "./folderPicker";
import { isGuarded } from "./scan";
import { whenFree, whenFreeSync } from "./whenFree";

it("leads from a folder to the other drives", async () => {
  // The path rules come in as an argument, so Windows paths can be checked on whatever system runs
  // the tests.
  expect(parentOf("C:\\Users\\Ann", win32)).toBe("C:\\Users");
  expect(parentOf("C:\\", win32)).toBe("");
  expect(parentOf("/")).toBe("/");
  // Stands in for the disk: it resolves for C: and E: and rejects for other paths, and a rejection
  // must drop the drive from the list.
  const look = async (path: string) => {
    if (!["C:\\", "E:\\"].includes(path)) throw new Error("There is no such drive");
  };
  expect(await drives(look)).toEqual(["C:\\", "E:\\"]);
});

it.each(["EPERM", "EACCES", "EBUSY"])(
  "repeats what another program's use of a file prevents: %s",
  async (code) => {
    // Only the first call throws; later ones fall back to "done".
    const operation = vi
      .fn(() => "done")
      .mockImplementationOnce(() => {
        throw Object.assign(new Error(), { code });
      });
    expect(whenFreeSync(operation)).toBe("done");
    // The first failure is used up by now, so the async variant needs one of its own.
    operation.mockImplementationOnce(() => {
      throw Object.assign(new Error(), { code });
    });
    expect(await whenFree(async () => operation())).toBe("done");
    // Two calls for each variant: one that fails and one that succeeds.
    expect(operation).toHaveBeenCalledTimes(4);
  },
);

it("ends with the reason when the file stays in use, and at once for other errors", async () => {
  // The code doubles as the message, because toThrow compares messages.
  const failing = (code: string) => vi.fn(() => Promise.reject(Object.assign(new Error(code), { code })));
  const [inUse, missing] = [failing("EBUSY"), failing("ENOENT")];
  await expect(whenFree(inUse)).rejects.toThrow("EBUSY");
  await expect(whenFree(missing)).rejects.toThrow("ENOENT");
  expect(inUse.mock.calls.length).toBeGreaterThan(2);
  expect(missing).toHaveBeenCalledTimes(1);
});

it("leaves out folders for which a Mac would ask the user", () => {
  const guarded = [
    "Library",
    "Pictures/Photos Library.photoslibrary",
    "Music/Music/Music Library.musiclibrary",
  ];
  for (const path of guarded) expect(isGuarded(path, "darwin"), path).toBe(true);
  // The name alone does not decide: Library is guarded at the top, but not inside Documents.
  for (const path of ["Documents", "Documents/Library"]) expect(isGuarded(path, "darwin"), path).toBe(false);
  expect(isGuarded("Library", "linux")).toBe(false);
});
