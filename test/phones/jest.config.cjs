// Runs the app with its phone implementation. Only the native parts of packages are faked, in `native/`.

const { join } = require("node:path");

// Tests restart the app by reloading its modules, and unmount it themselves.
process.env.RNTL_SKIP_AUTO_CLEANUP = "true";

const packages = [
  "(jest-)?react-native",
  "@react-native",
  "expo",
  "@expo",
  "@shopify",
  "@gorhom",
  "@noble",
  "@iconify",
  "@sentry/react-native",
  "@dr\\.pogodin",
  "reanimated-color-picker",
  "eventsource-parser",
  "entities",
  "marked",
  "standard-navigation",
  "temml",
  "valibot",
  "zustand",
];

const forSystem = (system) => ({
  displayName: system,
  preset: `jest-expo/${system}`,
  rootDir: join(__dirname, "../.."),
  // The usual place is a folder that all accounts of a computer share, and what lies in it is run.
  cacheDirectory: "<rootDir>/node_modules/.cache/jest",
  roots: ["<rootDir>/test/phones"],
  resolver: "react-native-worklets/jest/resolver",
  setupFiles: ["@shopify/flash-list/jestSetup", "<rootDir>/test/phones/native/setup.ts"],
  transform: {
    "\\.(txt|zip)$": "<rootDir>/test/phones/native/shippedFile.cjs",
    "\\.[jt]sx?$": [
      "babel-jest",
      {
        plugins: [join(__dirname, "native/laterModules.cjs")],
        caller: { name: "metro", bundler: "metro", platform: system },
      },
    ],
  },
  moduleNameMapper: {
    "expo-asset/mocks/ExpoAsset$": "<rootDir>/test/phones/native/assets.ts",
    "expo-crypto/mocks/ExpoCrypto$": "<rootDir>/test/phones/native/crypto.ts",
    "expo-file-system/mocks/FileSystem$": "<rootDir>/test/phones/native/fileSystem.ts",
    "/MockNativeMethods$": "<rootDir>/test/phones/native/measuring.ts",
    "^react-native-reanimated/mock$": "<rootDir>/test/phones/native/reanimated.ts",
    "^react-native-webview$": "<rootDir>/test/phones/native/webView.tsx",
    "^@dr.pogodin/react-native-static-server$": "<rootDir>/test/phones/native/staticServer.ts",
    "^react-native-(pdf|view-shot|volume-manager|cloud-storage)$": "<rootDir>/test/phones/native/views.tsx",
    "^react-native-quick-crypto$": "<rootDir>/test/phones/native/quickCrypto.ts",
    "^react-native-zip-archive$": "<rootDir>/test/phones/native/zipArchive.ts",
    "^@/(.*)$": "<rootDir>/src/$1",
    "^@engine/(.*)$": "<rootDir>/engine/$1",
  },
  transformIgnorePatterns: [`/node_modules/(?!(${packages.join("|")}))`],
});

module.exports = {
  projects: [forSystem("android"), forSystem("ios")],
  testTimeout: 300_000,
  forceExit: true,
};
