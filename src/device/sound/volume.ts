// The device's media volume, from 0 to 1, and its volume keys. A page does not see the system's volume: what it plays
// is as loud as can be. The keys reach it where the system leaves them to the window.

export async function getMediaVolume(): Promise<number> {
  return 1;
}

export const volumeKeys: Readonly<Record<string, "up" | "down">> = {
  AudioVolumeUp: "up",
  AudioVolumeDown: "down",
};
