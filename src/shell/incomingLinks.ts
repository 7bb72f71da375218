// Handles deep links and opened files: links of the app's scheme open a screen, files are imported.

import { router } from "expo-router";
import { Linking } from "react-native";
import { importFiles, isFileAddress } from "./importFiles";
import { pathOfLink } from "./pathOfLink";

/** In milliseconds. Later the user has opened the file again on purpose. */
const SAME_ARRIVAL = 5_000;
let last = { address: "", time: 0 };

/** The tabs, and the lists that open books and notes. */
const libraryPaths = ["/", "/shelf", "/note", "/setting", "/book-list", "/note-list"];

/** Call it once. The listener is never removed. */
export function linkingWorkaround(): void {
  Linking.addEventListener("url", ({ url }) => {
    if (isFileAddress(url)) importOnce(url);
    const path = pathOfLink(url);
    if (!path) return;
    // On top of an open book they could open no other one. Login and sign-in to a drive return to it, and stay on top.
    if (libraryPaths.includes(path.replace(/\?.*/, ""))) router.dismissTo("/");
    router.navigate(path);
  });
}

/** The same file can arrive twice: as the launch address and as a link event. */
export function importOnce(address: string): void {
  const time = Date.now();
  const isRepeated = address === last.address && time - last.time < SAME_ARRIVAL;
  last = { address, time };
  if (!isRepeated) void importFiles([address]);
}
