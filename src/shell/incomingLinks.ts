// Addresses that the device hands to the app: links of the app's own scheme open a screen, files are imported.

import { router } from "expo-router";
import { Linking } from "react-native";
import { importFiles, isFileAddress } from "./importFiles";
import { pathOfLink } from "./pathOfLink";

/** In milliseconds. After that, the user has opened the file anew. */
const SAME_ARRIVAL = 5_000;
let last = { address: "", time: 0 };

/** For the whole run of the app. */
export function linkingWorkaround(): void {
  Linking.addEventListener("url", ({ url }) => {
    if (isFileAddress(url)) importOnce(url);
    const path = pathOfLink(url);
    if (path) router.navigate(path);
  });
}

/** One file can arrive twice, as the address that the app was started with and as a link. */
export function importOnce(address: string): void {
  const time = Date.now();
  const isRepeated = address === last.address && time - last.time < SAME_ARRIVAL;
  last = { address, time };
  if (!isRepeated) void importFiles([address]);
}
