// Hands a text to an activity of another app, as Android's "process text" does. iOS has nothing like it.

import { startActivityAsync } from "expo-intent-launcher";
import { Platform } from "react-native";
import type { TextActivity } from "./textActivity";

/** False when there is no such app. */
export async function startTextActivity(activity: TextActivity, text: string): Promise<boolean> {
  if (Platform.OS !== "android") return false;
  return startActivityAsync("android.intent.action.PROCESS_TEXT", {
    ...activity,
    type: "text/plain",
    extra: {
      "android.intent.extra.PROCESS_TEXT": text,
      "android.intent.extra.PROCESS_TEXT_READONLY": true,
    },
  }).then(
    () => true,
    () => false,
  );
}
