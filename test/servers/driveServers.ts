// The server that each kind of drive is tried against, by the contract cases and by the soak.

import type { DebianNeed } from "../../scripts/debianPackages.mjs";
import type { DriveType } from "../../src/kit/drives/driveKinds";
import type { DriveServer } from "./driveServer";

export interface DriveServerKind {
  start: () => Promise<DriveServer>;
  /** Without it the drive's tests are skipped. */
  needs?: DebianNeed;
}

export const driveServers: Partial<Record<DriveType, DriveServerKind>> = {
  // Servers of the user's own, over HTTP.
  webdav: { start: async () => (await import("./apache")).startApache(), needs: "apache" },

  // Reached through the device.

  // Services that the user signs in to.

  // The same in China.

  // Encrypts on the device.
};
