// Addresses that the device hands to the app: links of the app's own scheme open a screen, files are imported.

import { router } from "expo-router";
import { Linking } from "react-native";
import { importFiles, isFileAddress } from "./importFiles";
import { pathOfLink } from "./pathOfLink";

let lastImport = "";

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
  if (address === lastImport) return;
  lastImport = address;
  void importFiles([address]);
}
