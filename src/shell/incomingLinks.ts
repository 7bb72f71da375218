// Addresses that the device hands to the app: links of the app's own scheme open a screen, files are imported.

import { router } from "expo-router";
import { Linking } from "react-native";
import { importFiles, isFileAddress } from "./importFiles";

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

/** The screen that a link leads to; null when it is none of ours. */
export function pathOfLink(link: string): string | null {
  const rest = /^veldo-reader:\/\/\/*([^?#]*)\??([^#]*)/.exec(link);
  if (!rest) return null;
  const parameters = new URLSearchParams(rest[2]);
  // With these, screens ask one another to do something; a link only opens a screen.
  parameters.delete("operation");
  parameters.delete("url");
  const text = parameters.toString();
  return `/${rest[1]}${text && `?${text}`}`;
}
