// Checks the native projects that Expo generates from the app's configuration and its plugins.

import { spawnSync } from "node:child_process";
import { copyFileSync, mkdtempSync, readdirSync, readFileSync, rmSync, symlinkSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, beforeAll, expect, it } from "vitest";

const root = join(import.meta.dirname, "..");
/**
 * Generation happens outside the checkout, so the android and ios folders that a developer has
 * there are neither read nor overwritten.
 */
const project = mkdtempSync(join(tmpdir(), "veldo-native-"));
const read = (path: string) => readFileSync(join(project, path), "utf8");

/**
 * The keys after the spread win over the shell's environment. A DISTRIBUTION_CHANNEL or IOS_ICLOUD
 * exported there therefore cannot change the generated projects, and with them the snapshots
 * below.
 */
const settings = {
  ...process.env,
  EXPO_OFFLINE: "1",
  EXPO_NO_TELEMETRY: "1",
  CI: "1",
  DISTRIBUTION_CHANNEL: "",
  IOS_ICLOUD: "",
};

/**
 * Splits the arguments at single spaces, so no argument may contain one itself. A failed command
 * throws with both of its outputs, which makes vitest show Expo's own message.
 */
function expo(args: string, env = settings): string {
  const options = { cwd: project, env, encoding: "utf8", shell: process.platform === "win32" } as const;
  const run = spawnSync("npx", ["expo", ...args.split(" ")], options);
  if (run.status !== 0) throw new Error(run.stdout + run.stderr);
  return run.stdout;
}

// The limit of ten minutes replaces vitest's much shorter default for hooks. All tests but the
// last read files that this single run has generated.
beforeAll(() => {
  // These names are not linked. Through links to android and ios, prebuild would write into the
  // checkout, and it may also edit package.json, which is why that one is copied below.
  const own = ["android", "ios", "package.json", "package-lock.json", ".git", "build", "dist"];
  for (const name of readdirSync(root))
    if (!own.includes(name)) symlinkSync(join(root, name), join(project, name));
  copyFileSync(join(root, "package.json"), join(project, "package.json"));
  // Packages need no installation, because node_modules is among the linked names.
  expo("prebuild --no-install");
}, 600_000);
// Removing the folder deletes the links in it, not the files of the checkout that they point to.
afterAll(() => rmSync(project, { recursive: true, force: true }));

it("requests only the Android permissions that the app needs", () => {
  const manifest = read("android/app/src/main/AndroidManifest.xml");
  // The second group holds only the attributes after the name, so a removal is recognised only if
  // `tools:node` follows `android:name`.
  const uses = [...manifest.matchAll(/<uses-permission[^>]*android:name="([^"]+)"([^>]*)>/g)];
  // Sorting makes the result independent of the order in which plugins add permissions. A name
  // with another prefix than `android.permission.` stays whole.
  const named = (isRemoved: boolean) =>
    uses
      .filter(([, , rest = ""]) => rest.includes('tools:node="remove"') === isRemoved)
      .map(([, name = ""]) => name.replace("android.permission.", ""))
      .sort();
  expect(named(false)).toMatchInlineSnapshot(`
    [
      "FOREGROUND_SERVICE",
      "FOREGROUND_SERVICE_MEDIA_PLAYBACK",
      "INTERNET",
      "MANAGE_EXTERNAL_STORAGE",
      "MODIFY_AUDIO_SETTINGS",
      "POST_NOTIFICATIONS",
      "READ_EXTERNAL_STORAGE",
      "READ_MEDIA_AUDIO",
      "READ_MEDIA_IMAGES",
      "READ_MEDIA_VIDEO",
      "READ_MEDIA_VISUAL_USER_SELECTED",
      "REQUEST_IGNORE_BATTERY_OPTIMIZATIONS",
      "REQUEST_INSTALL_PACKAGES",
      "VIBRATE",
      "WRITE_EXTERNAL_STORAGE",
      "WRITE_SETTINGS",
    ]
  `);
  // An entry marked for removal makes Android's manifest merger drop the permission even if a
  // library's manifest asks for it.
  expect(named(true)).toMatchInlineSnapshot(`
    [
      "ACCESS_BACKGROUND_LOCATION",
      "ACCESS_COARSE_LOCATION",
      "ACCESS_FINE_LOCATION",
      "CAMERA",
      "RECORD_AUDIO",
      "SYSTEM_ALERT_WINDOW",
    ]
  `);
});

it("handles links and documents on Android with every app icon", () => {
  const manifest = read("android/app/src/main/AndroidManifest.xml");
  // Each alternate icon is an <activity-alias> of its own.
  const entrances = manifest.split(/<activity(?:-alias)? /).slice(1);
  // Each piece reaches to the next activity or alias, so the filters found in it belong to that
  // entrance. A new icon changes this number, and any activity added for another purpose would be
  // counted and checked too.
  expect(entrances).toHaveLength(10);
  for (const entrance of entrances) {
    expect(entrance).toContain('<data android:scheme="veldo-reader"/>');
    for (const type of ["application/epub+zip", "application/pdf", "application/x-cbz", "image/vnd.djvu"])
      expect(entrance).toContain(`<data android:scheme="content" android:mimeType="${type}"/>`);
    expect(entrance).toContain("android.intent.action.SEND_MULTIPLE");
  }
});

it("receives text files shared on Android as files, both at startup and later", () => {
  const activity = read("android/app/src/main/java/com/veldoreader/app/MainActivity.kt");
  // Only white space may stand between the two calls, so the intent is marked before the
  // superclass handles it. A statement put between them fails the test.
  expect(activity).toMatch(/markTextFile\(intent\)\s+super\.onCreate\(null\)/);
  expect(activity).toMatch(/markTextFile\(intent\)\s+super\.onNewIntent\(intent\)/);
});

it("starts on iOS with scenes, and hears Android's volume keys before any view does", () => {
  expect(read("ios/VeldoReader/Info.plist")).toContain("EXExpoAppSceneDelegate");
  expect(read("ios/VeldoReader/AppDelegate.swift")).toContain("ExpoReactNativeFactoryProvider {");
  const activity = read("android/app/src/main/java/com/veldoreader/app/MainActivity.kt");
  // The dot does not match a line break, so the call must be the first statement below the line
  // that declares the method.
  expect(activity).toMatch(
    /dispatchKeyEvent\(.*\s+com\.veldoreader\.volumekeys\.VolumeKeysModule\.take\(event\)/,
  );
});

it("builds for phones and emulators, and keeps the class names that a PDF's outline needs", () => {
  // The line break at the end makes the list exact: a fourth architecture after x86_64 would fail.
  expect(read("android/gradle.properties")).toContain(
    "reactNativeArchitectures=arm64-v8a,armeabi-v7a,x86_64\n",
  );
  // The two asterisks include subpackages, and the braces keep all members, so shrinking a release
  // neither renames nor drops them.
  expect(read("android/app/proguard-rules.pro")).toContain("-keep class io.legere.pdfiumandroid.** { *; }");
});

it("declares permissions and document types on iOS", () => {
  const info = read("ios/VeldoReader/Info.plist");
  // Collects the strings between a key and the next `</array>`, so it suits only keys whose value
  // is an array. A key that is absent gives an empty list.
  const valuesOf = (key: string) => {
    const list = info.split(`<key>${key}</key>`)[1] ?? "";
    return [...(list.split("</array>")[0] ?? "").matchAll(/<string>([^<]*)<\/string>/g)].map(
      ([, text]) => text,
    );
  };
  expect(info).toContain("<string>veldo-reader</string>");
  expect(valuesOf("UIBackgroundModes")).toEqual(["audio"]);
  expect(
    [...info.matchAll(/<key>(\w+UsageDescription)<\/key>/g)].map(([, key]) => key).sort(),
  ).toMatchInlineSnapshot(`
    [
      "NSLocalNetworkUsageDescription",
      "NSPhotoLibraryAddUsageDescription",
      "NSPhotoLibraryUsageDescription",
    ]
  `);
  expect(info.match(/<key>CFBundleTypeName<\/key>/g)).toHaveLength(25);
  expect(info.match(/<key>UTTypeIdentifier<\/key>/g)).toHaveLength(14);
  // With false, iOS hands the app a copy of a document instead of the original.
  expect(info).toMatch(/<key>LSSupportsOpeningDocumentsInPlace<\/key>\s*<false\/>/);
  // All entitlements that start with "com.apple.developer" require a paid membership.
  const entitlements = read("ios/VeldoReader/VeldoReader.entitlements");
  // Compares the whole list, so an entitlement that a plugin adds is noticed here.
  expect([...entitlements.matchAll(/<key>(.*)<\/key>/g)].map(([, key]) => key)).toEqual([
    "com.apple.security.application-groups",
  ]);
});

it("enables iCloud if the build requests it, with a folder named after the app", () => {
  // Introspection evaluates the plugins without writing a native project, so the generated one
  // stays as it is. Whatever is printed before the first brace is cut off, since it would break
  // the parsing.
  const { ios } = JSON.parse(
    expo("config --type introspect --json", { ...settings, IOS_ICLOUD: "yes" }).replace(/^[^{]*/, ""),
  );
  const container = "iCloud.com.veldoreader.app";
  expect(ios.infoPlist.NSUbiquitousContainers[container].NSUbiquitousContainerName).toBe("Veldo Reader");
  // Other entitlements may stand beside these, such as the application group.
  expect(ios.entitlements).toMatchObject({
    "com.apple.developer.icloud-container-identifiers": [container],
    "com.apple.developer.ubiquity-container-identifiers": [container],
    "com.apple.developer.icloud-services": ["CloudDocuments"],
    "com.apple.developer.icloud-container-environment": "Production",
  });
});
