import { lockAsync, OrientationLock, unlockAsync } from "expo-screen-orientation";

const locks = new Map([
  ["portrait", OrientationLock.PORTRAIT],
  ["landscape", OrientationLock.LANDSCAPE],
]);

/** Holds the screen as the setting `lockOrientation` says; any value but these two lets it turn. */
export async function holdOrientation(setting: string | undefined): Promise<void> {
  const lock = locks.get(setting ?? "");
  try {
    await (lock === undefined ? unlockAsync() : lockAsync(lock));
  } catch {
    // A computer's screen does not turn.
  }
}
