// The phone's media volume, from 0 to 1, and its volume keys.

import { requireNativeModule } from "expo";
import { Platform } from "react-native";
import { addVolumeListener, getVolume, setVolume, showNativeVolumeUI } from "react-native-volume-manager";

type Key = "up" | "down";

/** Our own module, in `modules/volume-keys`. */
interface AndroidKeys {
  addListener(name: "press", hear: (event: { key: Key }) => void): { remove(): void };
}

export async function getMediaVolume(): Promise<number> {
  return (await getVolume()).volume;
}

const unseen = { showUI: false };
const report = (error: unknown) => console.error("Error enabling volume key interception:", error);

/** Until the returned function is called, the keys do not change the volume but are told here. */
export function takeVolumeKeys(press: (key: Key) => void): () => void {
  return Platform.OS === "android" ? takeAndroidKeys(press) : takeVolume(press);
}

function takeAndroidKeys(press: (key: Key) => void): () => void {
  const keys = requireNativeModule<AndroidKeys>("VolumeKeys");
  const subscription = keys.addListener("press", ({ key }) => press(key));
  return () => subscription.remove();
}

// A reader may open while another one closes: the phone gets back the volume that it had before the first of them.
let takers = 0;
let before: number | undefined;
let last = Promise.resolve();
const inTurn = (work: () => Promise<void>) => {
  last = last.then(work).catch(report);
};

/**
 * An iPhone only tells of changes of the volume. It is therefore kept in the middle, where both keys change it, and gets
 * its old level back at the end.
 */
function takeVolume(press: (key: Key) => void): () => void {
  let isTaken = true;
  let middle = 0.5;
  let subscription = { remove() {} };
  const settle = async () => {
    await setVolume(0.5, unseen);
    // Phones have a few steps only.
    middle = await getMediaVolume();
  };
  takers += 1;
  inTurn(async () => {
    before ??= await getMediaVolume();
    await showNativeVolumeUI({ enabled: false });
    await settle();
    if (!isTaken) return;
    subscription = addVolumeListener(({ volume }) => {
      if (Math.abs(volume - middle) < 0.01) return;
      press(volume > middle ? "up" : "down");
      settle().catch(report);
    });
  });
  return () => {
    isTaken = false;
    takers -= 1;
    subscription.remove();
    inTurn(async () => {
      if (takers > 0 || before === undefined) return;
      await setVolume(before, unseen);
      before = undefined;
      await showNativeVolumeUI({ enabled: true });
    });
  };
}
