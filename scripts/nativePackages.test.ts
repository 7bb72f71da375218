/*
 * Gives `withoutNativeCode` a small lock file and a pretended disk, and checks which packages it
 * names for each system.
 */
import { expect, it } from "vitest";
import { withoutNativeCode } from "./nativePackages.mjs";

/**
 * The root entry, with the empty key, must never be named. `faster` states no system or processor,
 * so its absence doesn't count.
 */
const packages = {
  "": { optionalDependencies: { "build-linux": "1" } },
  "node_modules/build": { optionalDependencies: { "build-linux": "1", "build-mac": "1" } },
  "node_modules/build-linux": { os: ["linux"], cpu: ["x64"] },
  "node_modules/build-mac": { os: ["darwin"] },
  "node_modules/@org/data": { optionalDependencies: { "data-linux": "1", faster: "1" } },
  "node_modules/@org/data/node_modules/data-linux": { os: ["linux"] },
  "node_modules/faster": {},
};
/**
 * Nested below its parent, so the search must look there before the top folder.
 */
const inner = "node_modules/@org/data/node_modules/data-linux";

it.each([
  ["linux", ["node_modules/build-linux", inner], []],
  ["linux", ["node_modules/build-linux"], ["@org/data"]],
  ["linux", [], ["build", "@org/data"]],
  ["darwin", [], ["build"]],
  // There is none for this system, so nothing is missing.
  ["win32", [], []],
] as const)(
  "names the packages whose native code for %s did not arrive beside %j",
  (platform, arrived, expected) => {
    // Both parent packages are present in each case; only their native parts vary.
    const isThere = (folder: string) =>
      ["node_modules/build", "node_modules/@org/data", ...arrived].some((path) => path === folder);
    expect(withoutNativeCode(packages, isThere, { platform, arch: "x64" })).toEqual(expected);
  },
);
