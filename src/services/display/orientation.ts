import { lockAsync, OrientationLock, unlockAsync } from "expo-screen-orientation";

const locks = new Map([
  ["portrait", OrientationLock.PORTRAIT],
  ["landscape", OrientationLock.LANDSCAPE],
]);

/**
 * Locks the screen orientation according to the setting `lockOrientation`; any value other than these two unlocks it.
 */
export async function applyOrientation(setting: string | undefined): Promise<void> {
  const lock = locks.get(setting ?? "");
  try {
    await (lock === undefined ? unlockAsync() : lockAsync(lock));
  } catch {
    // Browsers on computers reject this call; there is nothing to lock.
  }
}
