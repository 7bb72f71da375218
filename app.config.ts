import type { ExpoConfig } from "expo/config";

const config: ExpoConfig = {
  name: "Veldo Reader",
  slug: "veldo-reader",
  version: "2.4.8",
  scheme: "veldo-reader",
  web: { bundler: "metro", output: "single" },
  plugins: [["expo-router", { root: "src/routes" }], "expo-font", "expo-localization", "expo-splash-screen"],
  experiments: { typedRoutes: false },
};

export default config;
