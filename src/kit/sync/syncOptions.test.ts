/*
 * Loads the drive options with remote files mocked as missing, then checks menu and labels.
 */
import { expect, it, vi } from "vitest";

it("offers no drive that the device cannot reach, and still knows its name", async () => {
  vi.doMock("@/device/network/remoteFiles", () => ({ hasRemoteFiles: false }));
  // Imported after the mock, because the module filters its list once, while loading.
  const { labelOfSource, SyncOptions } = await import("./syncOptions");
  const offered = SyncOptions.map(({ value }) => value);
  expect(offered).toContain("webdav");
  for (const kind of ["sftp", "ftp", "smb"]) expect(offered).not.toContain(kind);
  expect(labelOfSource("sftp")).toBe("SFTP");
});
