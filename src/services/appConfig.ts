// What the running app knows of its own build.

import Constants from "expo-constants";

const record = Constants.expoConfig;

export const AppConfig = {
  version: record?.version ?? "",
  /** The way in which this build reaches people: "play-store", "android-signed", or "github" and the like. */
  distributionChannel: String(record?.extra?.distributionChannel ?? "github"),
} as const;
