// The app's configuration record: who the app is, what it declares to the systems of phones, and which build steps make
// its native projects. The running app reads the version and the distribution channel from it.

import type { ExpoConfig } from "expo/config";

const version = "2.4.8";
const name = "Veldo Reader";
const scheme = "veldo-reader";
const identifier = "com.veldoreader.app";

/** "play-store", "android-signed", or anything else for a package that people fetch themselves. */
const distributionChannel = process.env.DISTRIBUTION_CHANNEL || "github";
const isPlayStore = distributionChannel === "play-store";
const isSimulator = process.env.IOS_SIMULATOR === "yes";
/** Apple gives an identifier to one membership only: others build for their iPhones with one of their own. */
const bundleIdentifier = process.env.IOS_IDENTIFIER || identifier;
/** Apple lets only paid memberships build an app with it. */
const hasICloud = process.env.IOS_ICLOUD === "yes";

/** For reading files anywhere on the device, installing updates and reading aloud without end. The store forbids them. */
const widePermissions = [
  "android.permission.REQUEST_INSTALL_PACKAGES",
  "android.permission.READ_EXTERNAL_STORAGE",
  "android.permission.WRITE_EXTERNAL_STORAGE",
  "android.permission.MANAGE_EXTERNAL_STORAGE",
  "android.permission.REQUEST_IGNORE_BATTERY_OPTIMIZATIONS",
];

/** Modules declare these for things that the app does not do. */
const unwantedPermissions = [
  "android.permission.SYSTEM_ALERT_WINDOW",
  "android.permission.ACCESS_FINE_LOCATION",
  "android.permission.ACCESS_COARSE_LOCATION",
  "android.permission.ACCESS_BACKGROUND_LOCATION",
];

const unwantedInStore = [
  "android.permission.WRITE_SETTINGS",
  "android.permission.READ_MEDIA_IMAGES",
  "android.permission.READ_MEDIA_VIDEO",
  "android.permission.READ_MEDIA_AUDIO",
];

/** Book types that any app may hand over as a document or as a plain file. */
const bookTypes = [
  "application/epub+zip",
  "application/pdf",
  "text/plain",
  "text/html",
  "text/xml",
  "application/xhtml+xml",
  "text/markdown",
  "application/vnd.openxmlformats-officedocument.wordprocessingml.document",
  "application/rtf",
  "text/rtf",
  "application/x-mobipocket-ebook",
  "application/vnd.ms-htmlhelp",
  "application/vnd.openxmlformats-officedocument.presentationml.presentation",
  "application/vnd.ms-xpsdocument",
  "application/oxps",
  "application/msword",
  "application/vnd.ms-powerpoint",
  "image/vnd.djvu",
  "application/ofd",
];

/** Book types that are taken as documents only. */
const documentTypes = [
  "application/xml",
  "application/x-fictionbook+xml",
  "message/rfc822",
  "application/x-cbz",
  "application/x-cbr",
  "application/x-cbt",
  "application/x-cb7",
];

const anyFile = "application/octet-stream";
const withScheme = (scheme: string, types: string[]) => types.map((mimeType) => ({ scheme, mimeType }));

/** Also when the user has chosen another icon: each icon is an entrance of its own, which knows only these. */
const intentFilters = [
  { action: "VIEW", category: ["DEFAULT", "BROWSABLE"], data: [{ scheme }] },
  {
    action: "VIEW",
    category: ["DEFAULT", "BROWSABLE"],
    data: withScheme("content", [...bookTypes, ...documentTypes]),
  },
  {
    action: "VIEW",
    category: ["DEFAULT", "BROWSABLE"],
    data: [...withScheme("content", [anyFile]), ...withScheme("file", [anyFile, ...bookTypes])],
  },
  {
    action: "SEND",
    category: ["DEFAULT"],
    data: ["application/epub+zip", "application/pdf", "text/plain", "text/html", anyFile, "*/*"].map(
      (mimeType) => ({ mimeType }),
    ),
  },
  { action: "SEND_MULTIPLE", category: ["DEFAULT"], data: [{ mimeType: "*/*" }] },
];

/** Formats that iOS has a name for. */
const knownFormats: [format: string, types: string[]][] = [
  ["EPUB", ["org.idpf.epub-container"]],
  ["PDF", ["com.adobe.pdf"]],
  ["Plain Text", ["public.plain-text"]],
  ["HTML", ["public.html", "public.xhtml"]],
  ["XML", ["public.xml"]],
  ["DOCX", ["org.openxmlformats.wordprocessingml.document"]],
  ["RTF", ["public.rtf"]],
  ["Markdown", ["net.daringfireball.markdown"]],
  ["PPTX", ["org.openxmlformats.presentationml.presentation"]],
  ["DOC", ["com.microsoft.word.doc"]],
  ["PPT", ["com.microsoft.powerpoint.ppt"]],
];

interface ImportedFormat {
  description: string;
  extensions?: string[];
  mimeType?: string;
  conformsTo?: string[];
}

const archive = ["public.data", "public.archive"];

/** Formats that the app describes to iOS, by the word that ends their type's name. */
const importedFormats: Record<string, ImportedFormat> = {
  mobi: { description: "Mobipocket E-Book", mimeType: "application/x-mobipocket-ebook" },
  azw3: { description: "Amazon KF8 E-Book" },
  azw: { description: "Amazon Kindle E-Book" },
  mhtml: { description: "MHTML Web Archive", extensions: ["mhtml", "mht"], mimeType: "message/rfc822" },
  fb2: {
    description: "FictionBook 2",
    mimeType: "application/x-fictionbook+xml",
    conformsTo: ["public.xml"],
  },
  cbz: { description: "Comic Book ZIP Archive", mimeType: "application/x-cbz", conformsTo: archive },
  cbr: { description: "Comic Book RAR Archive", mimeType: "application/x-cbr", conformsTo: archive },
  cbt: { description: "Comic Book TAR Archive", mimeType: "application/x-cbt", conformsTo: archive },
  cb7: { description: "Comic Book 7z Archive", mimeType: "application/x-cb7", conformsTo: archive },
  chm: { description: "Microsoft Compiled HTML Help", mimeType: "application/vnd.ms-htmlhelp" },
  xps: { description: "XML Paper Specification", mimeType: "application/vnd.ms-xpsdocument" },
  oxps: { description: "OpenXPS Document", mimeType: "application/oxps" },
  djvu: { description: "DjVu Document", extensions: ["djvu", "djv"], mimeType: "image/vnd.djvu" },
  ofd: { description: "Open Fixed-layout Document", mimeType: "application/ofd" },
};

const typeOf = (format: string) => `${identifier}.${format}`;

const documentTypesOfIOS = [
  ...knownFormats,
  ...Object.keys(importedFormats).map((format): [string, string[]] => [
    format.toUpperCase(),
    [typeOf(format)],
  ]),
].map(([format, types]) => ({
  CFBundleTypeName: format,
  CFBundleTypeRole: "Viewer",
  LSHandlerRank: "Alternate",
  LSItemContentTypes: types,
}));

const importedTypes = Object.entries(importedFormats).map(([format, details]) => {
  const { description, extensions = [format], mimeType, conformsTo = ["public.data"] } = details;
  return {
    UTTypeIdentifier: typeOf(format),
    UTTypeDescription: description,
    UTTypeConformsTo: conformsTo,
    UTTypeTagSpecification: {
      "public.filename-extension": extensions,
      ...(mimeType && { "public.mime-type": [mimeType] }),
    },
  };
});

const collectedData = ["CrashData", "PerformanceData", "OtherDiagnosticData"].map((kind) => ({
  NSPrivacyCollectedDataType: `NSPrivacyCollectedDataType${kind}`,
  NSPrivacyCollectedDataTypeLinked: false,
  NSPrivacyCollectedDataTypeTracking: false,
  NSPrivacyCollectedDataTypePurposes: ["NSPrivacyCollectedDataTypePurposeAppFunctionality"],
}));

const accessedApis = { UserDefaults: "CA92.1", SystemBootTime: "35F9.1", FileTimestamp: "C617.1" };

/** Outside dictionaries and translators that the app can open. */
const outsideApps = [
  "eudic",
  "mojisho",
  "mw-collegiate",
  "yddict",
  "googletranslate",
  "yandextranslate",
  "oyomi",
];

const alternateIcons = [
  "Cute",
  "Neon",
  "Glass",
  "Nostalgia",
  "Technology",
  "Cosmic",
  "Pink",
  "Vintage",
  "Cartoon",
].map((icon) => ({
  name: icon,
  ios: `./assets/icons/${icon.toLowerCase()}.png`,
  android: {
    foregroundImage: `./assets/icons/${icon.toLowerCase()}-android.png`,
    backgroundColor: "#FFFFFF",
  },
}));

/** Classes that are only found by their names, or read by those of their fields. */
const shrinkerRules = [
  "-keep class com.jcraft.jsch.** { *; }",
  "-keep class org.bouncycastle.** { *; }",
  "-keep class com.google.android.gms.common.** { *; }",
  "-keep class io.legere.pdfiumandroid.** { *; }",
  "-dontwarn com.jcraft.jsch.**",
  "-dontwarn org.bouncycastle.**",
  "-dontwarn com.google.android.gms.common.**",
].join("\n");

/** The library for SFTP drives, by the name of its pod and its repository. It has no build for the simulator. */
const { IOS_SSH_POD: sshPod, IOS_SSH_SOURCE: sshSource } = process.env;
const extraPods = sshPod && sshSource && !isSimulator ? [{ name: sshPod, git: sshSource }] : [];

const buildProperties = {
  android: {
    enableMinifyInReleaseBuilds: true,
    enableShrinkResourcesInReleaseBuilds: true,
    usesCleartextTraffic: true,
    packagingOptions: {
      exclude: ["META-INF/versions/9/OSGI-INF/MANIFEST.MF"],
      // Several modules bring it along, the PDF view among them.
      pickFirst: ["**/libc++_shared.so"],
    },
    // The last one is for emulators.
    ...(!isPlayStore && { buildArchs: ["arm64-v8a", "armeabi-v7a", "x86_64"] }),
    extraProguardRules: shrinkerRules,
  },
  ios: {
    deploymentTarget: "16.4",
    // iOS 27 does not start apps without scenes.
    enableSceneSupport: true,
    extraPods,
  },
};

/** Gives the crash-reporting service what it needs to name the places in a report. */
const { SENTRY_URL: url, SENTRY_ORG: organization, SENTRY_PROJECT: project } = process.env;
const crashReporting: ExpoConfig["plugins"] = project
  ? [["@sentry/react-native", { url, organization, project }]]
  : [];

export const AppConfig: ExpoConfig = {
  name,
  slug: "veldo-reader",
  version,
  scheme,
  orientation: "default",
  icon: "./assets/icons/icon.png",
  assetBundlePatterns: ["**/*"],
  runtimeVersion: version,
  updates: {
    url: process.env.UPDATE_SERVICE_URL,
    requestHeaders: { "expo-channel-name": "production" },
    checkAutomatically: "ON_ERROR_RECOVERY",
  },
  extra: { distributionChannel },
  android: {
    package: identifier,
    versionCode: 28,
    adaptiveIcon: { foregroundImage: "./assets/icons/icon-android.png", backgroundColor: "#ffffff" },
    permissions: [
      "android.permission.FOREGROUND_SERVICE",
      "android.permission.FOREGROUND_SERVICE_MEDIA_PLAYBACK",
      "android.permission.POST_NOTIFICATIONS",
      ...(isPlayStore ? [] : widePermissions),
    ],
    blockedPermissions: [
      ...unwantedPermissions,
      ...(isPlayStore ? [...widePermissions, ...unwantedInStore] : []),
    ],
    intentFilters,
  },
  ios: {
    bundleIdentifier,
    buildNumber: "24",
    supportsTablet: true,
    requireFullScreen: true,
    // Android follows the system by itself.
    userInterfaceStyle: "automatic",
    config: { usesNonExemptEncryption: false },
    icon: {
      light: "./assets/icons/icon.png",
      dark: "./assets/icons/icon.png",
      tinted: "./assets/icons/icon.png",
    },
    infoPlist: {
      CFBundleName: name,
      // The system's own menus and pickers speak the phone's language.
      CFBundleAllowMixedLocalizations: true,
      UIBackgroundModes: ["audio"],
      NSAppTransportSecurity: { NSAllowsArbitraryLoads: true },
      NSPhotoLibraryAddUsageDescription: "To save book covers to the device",
      NSPhotoLibraryUsageDescription: "To add a custom image as book cover",
      LSApplicationQueriesSchemes: outsideApps,
      CFBundleDocumentTypes: documentTypesOfIOS,
      UTImportedTypeDeclarations: importedTypes,
      // The app takes a copy: it could not read another app's own file.
      LSSupportsOpeningDocumentsInPlace: false,
      UIFileSharingEnabled: false,
      UISupportsDocumentBrowser: false,
      ...(hasICloud && {
        NSUbiquitousContainers: {
          [`iCloud.${bundleIdentifier}`]: {
            NSUbiquitousContainerIsDocumentScopePublic: true,
            NSUbiquitousContainerName: name,
            NSUbiquitousContainerSupportedFolderLevels: "Any",
          },
        },
      }),
    },
    usesIcloudStorage: hasICloud,
    privacyManifests: {
      NSPrivacyCollectedDataTypes: collectedData,
      NSPrivacyAccessedAPITypes: Object.entries(accessedApis).map(([api, reason]) => ({
        NSPrivacyAccessedAPIType: `NSPrivacyAccessedAPICategory${api}`,
        NSPrivacyAccessedAPITypeReasons: [reason],
      })),
    },
  },
  web: { bundler: "metro", output: "single", favicon: "./assets/icons/favicon.png" },
  experiments: { typedRoutes: false },
  plugins: [
    ["expo-router", { root: "src/routes" }],
    "expo-localization",
    "expo-web-browser",
    "expo-sharing",
    ["expo-alternate-app-icons", alternateIcons],
    [
      "expo-audio",
      { microphonePermission: false, recordAudioAndroid: false, enableBackgroundPlayback: true },
    ],
    [
      "expo-media-library",
      {
        photosPermission: "To add a custom image as book cover",
        savePhotosPermission: "To save book covers to the device",
        isAccessMediaLocationEnabled: false,
      },
    ],
    [
      "expo-image-picker",
      {
        photosPermission: "To add a custom image as book cover",
        cameraPermission: false,
        microphonePermission: false,
      },
    ],
    ["expo-build-properties", buildProperties],
    // It also writes what iCloud needs, where `usesIcloudStorage` says so.
    ["expo-document-picker", { iCloudContainerEnvironment: "Production" }],
    ["expo-screen-orientation", { initialOrientation: "DEFAULT" }],
    "./plugins/enableLargeHeap",
    "./plugins/withSharedTextFiles",
    "./plugins/withVolumeKeys",
    "./plugins/withAndroidSigning",
    "./plugins/enableWebDav",
    "./plugins/enableIOSWebDav",
    "./plugins/enableIOSSMBClient",
    "./plugins/withBouncyCastleFix",
    ...(isPlayStore ? [] : ["./plugins/androidWebviewDebug"]),
    "./plugins/withExcludeSSHForSim",
    "./plugins/withR8MemoryOptimization",
    "./plugins/withExcludeDevClientAutolinking",
    ["expo-secure-store", { faceIDPermission: false }],
    "expo-font",
    "expo-sqlite",
    "expo-asset",
    ...crashReporting,
    [
      "expo-share-intent",
      {
        // Its filters would be missing on the other icons.
        disableAndroid: true,
        iosActivationRules: { NSExtensionActivationSupportsFileWithMaxCount: 9 },
      },
    ],
    [
      "expo-splash-screen",
      {
        image: "./assets/icons/splash-dark.png",
        backgroundColor: "#ffffff",
        imageWidth: 200,
        dark: { image: "./assets/icons/splash-light.png", backgroundColor: "#000000" },
      },
    ],
  ],
};

export default AppConfig;
