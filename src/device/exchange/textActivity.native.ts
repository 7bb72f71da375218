// Hands a text to an activity of another app, as Android's "process text" does. iOS has nothing like it, but some apps
// take a text in a link.

import { startActivityAsync } from "expo-intent-launcher";
import { Linking, Platform } from "react-native";
import type { TextActivity } from "./textActivity";

/** False when there is no such app. */
export async function startTextActivity(activity: TextActivity, text: string): Promise<boolean> {
  const { packageName, className, link } = activity;
  if (Platform.OS !== "android") {
    return link ? isDone(Linking.openURL(link)) : false;
  }
  const started = startActivityAsync("android.intent.action.PROCESS_TEXT", {
    packageName,
    className,
    type: "text/plain",
    extra: {
      "android.intent.extra.PROCESS_TEXT": text,
      "android.intent.extra.PROCESS_TEXT_READONLY": true,
    },
  });
  return isDone(started);
}

const isDone = (opening: Promise<unknown>) =>
  opening.then(
    () => true,
    () => false,
  );
