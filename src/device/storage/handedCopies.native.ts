// Copies of other apps' files that the system and its packages lay down for this app to take. Nobody else removes them.

import { File, Paths } from "expo-file-system";
import { Platform } from "react-native";

/** On iOS: the folder for "Open in", and the one that the app shares with its entry in the share sheet. */
const handedOnIOS = /inbox\/[^/]+$|\/Shared\/AppGroup\//i;

/** To be called when the app has what it wanted of a file. Another app's own file stays. */
export function removeHanded(address: string): void {
  const isHanded =
    address.startsWith(Paths.cache.uri) || (Platform.OS === "ios" && handedOnIOS.test(address));
  if (!isHanded) return;
  try {
    new File(address).delete();
  } catch (error) {
    console.warn("The copy of a file that was taken could not be removed", error);
  }
}
