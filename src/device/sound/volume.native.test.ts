/*
 * Hands the volume keys from one reader to the next against a fake phone, whose state must survive
 * either order of closing and opening.
 */
import { expect, it, vi } from "vitest";

/**
 * Hoisted because the mock factories, which run before the imports, read it.
 */
const phone = vi.hoisted(() => ({ volume: 0.1, hasOwnKeys: true }));
vi.mock("expo", () => ({}));
vi.mock("react-native-volume-manager", () => ({
  getVolume: async () => ({ volume: phone.volume }),
  setVolume: async (volume: number) => Object.assign(phone, { volume }),
  showNativeVolumeUI: async ({ enabled }: { enabled: boolean }) =>
    Object.assign(phone, { hasOwnKeys: enabled }),
  addVolumeListener: () => ({ remove() {} }),
}));

import { takeVolumeKeys } from "./volume.native";

/** Nothing here waits for more than promises. */
const settled = () => new Promise((done) => setTimeout(done));

it.each(["first", "last"])(
  "keeps the keys, and the phone's own volume, when the old reader closes %s",
  async (order) => {
    const closeOld = takeVolumeKeys(() => {});
    await settled();
    // No wait between closing and opening, so the old reader's restoring overlaps the new one's
    // taking.
    if (order === "first") closeOld();
    const close = takeVolumeKeys(() => {});
    if (order === "last") closeOld();
    await settled();
    expect(phone).toEqual({ volume: 0.5, hasOwnKeys: false });
    close();
    await settled();
    // The volume from before the first reader, not the 0.5 held meanwhile.
    expect(phone).toEqual({ volume: 0.1, hasOwnKeys: true });
  },
);
