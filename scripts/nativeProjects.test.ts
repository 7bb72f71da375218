// What the app's configuration becomes in the native projects, with all that the packages add to it.

import { spawnSync } from "node:child_process";
import { copyFileSync, mkdtempSync, readdirSync, readFileSync, rmSync, symlinkSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, beforeAll, expect, it } from "vitest";

const root = join(import.meta.dirname, "..");
const project = mkdtempSync(join(tmpdir(), "veldo-native-"));
const read = (path: string) => readFileSync(join(project, path), "utf8");

beforeAll(() => {
  const own = ["android", "ios", "package.json", "package-lock.json", ".git", "build", "dist"];
  for (const name of readdirSync(root))
    if (!own.includes(name)) symlinkSync(join(root, name), join(project, name));
  copyFileSync(join(root, "package.json"), join(project, "package.json"));
  const env = {
    ...process.env,
    EXPO_OFFLINE: "1",
    EXPO_NO_TELEMETRY: "1",
    CI: "1",
    DISTRIBUTION_CHANNEL: "",
  };
  const options = { cwd: project, env, encoding: "utf8", shell: process.platform === "win32" } as const;
  const run = spawnSync("npx", ["expo", "prebuild", "--no-install"], options);
  if (run.status !== 0) throw new Error(run.stdout + run.stderr);
}, 600_000);
afterAll(() => rmSync(project, { recursive: true, force: true }));

it("asks on Android for what the app does, and for nothing else", () => {
  const manifest = read("android/app/src/main/AndroidManifest.xml");
  const uses = [...manifest.matchAll(/<uses-permission[^>]*android:name="([^"]+)"([^>]*)>/g)];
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

it("takes the app's links and documents on Android", () => {
  const manifest = read("android/app/src/main/AndroidManifest.xml");
  expect(manifest).toContain('android:scheme="veldo-reader"');
  for (const type of ["application/epub+zip", "application/pdf", "application/x-cbz", "image/vnd.djvu"])
    expect(manifest).toContain(`<data android:scheme="content" android:mimeType="${type}"/>`);
  expect(manifest).toContain("android.intent.action.SEND_MULTIPLE");
});

it("declares on iOS what the app does and opens", () => {
  const info = read("ios/VeldoReader/Info.plist");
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
  const entitlements = read("ios/VeldoReader/VeldoReader.entitlements");
  expect(entitlements).toContain("com.apple.developer.icloud-container-identifiers");
  expect(entitlements).toContain("com.apple.developer.applesignin");
});
