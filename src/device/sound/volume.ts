// The device's media volume, from 0 to 1, and its volume keys. A page does not see the system's volume: what it plays
// is as loud as can be. The keys reach it where the system leaves them to the window.

import { listenToWindowKeys } from "../screen/windowKeys";

export async function getMediaVolume(): Promise<number> {
  return 1;
}

const keys: Readonly<Record<string, "up" | "down">> = { AudioVolumeUp: "up", AudioVolumeDown: "down" };

/** Until the returned function is called, the keys do not change the volume but are told here. */
export function takeVolumeKeys(press: (key: "up" | "down") => void): () => void {
  return listenToWindowKeys((name) => {
    const key = keys[name];
    if (key) press(key);
    return key !== undefined;
  });
}
