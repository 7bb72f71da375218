// The phone's Back button or gesture. While something listens, its newest listener gets the press and the screen stays.

import { BackHandler } from "react-native";

/** Returns the way to stop listening. */
export function listenToBackButton(press: () => void): () => void {
  const { remove } = BackHandler.addEventListener("hardwareBackPress", () => {
    press();
    return true;
  });
  return remove;
}

/** Phones have no such key, and their Back does the same by itself. */
export function listenToEscape(_press: () => void): () => void {
  return () => {};
}
