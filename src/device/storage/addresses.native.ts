// Where the app's addresses lie on a phone. The app stores addresses like "file:///documents/book/1.epub", since the
// system moves its folders at updates. Other addresses ("content://", a shared file) are taken as they are, to read.

import { Asset } from "expo-asset";
import { Paths } from "expo-file-system";
import { DeviceError } from "../deviceError";

export const documentDirectory = "file:///documents/";
export const cacheDirectory = "file:///cache/";
/** Read-only: what the app was shipped with. */
export const assetDirectory = "file:///assets/";

const shipped: Readonly<Record<string, number>> = {
  "lib/webroot.zip": require("../../../assets/lib/webroot.zip"),
  "lib/version.txt": require("../../../assets/lib/version.txt"),
  "lib/pavrik.min.txt": require("../../../assets/lib/pavrik.min.txt"),
  "lib/font-families.txt": require("../../../assets/lib/font-families.txt"),
};

/** Of something in the app's own folders, which may be changed. */
export function ownAddress(address: string): string {
  for (const [folder, real] of [
    [documentDirectory, Paths.document.uri],
    [cacheDirectory, Paths.cache.uri],
  ] as const) {
    if (`${address}/` === folder) return real;
    if (!address.startsWith(folder)) continue;
    const rest = address.slice(folder.length);
    if (!isBelow(rest)) break;
    return `${real.replace(/\/$/, "")}/${rest}`;
  }
  throw new DeviceError({ code: "denied", message: "Not in the app's own folders" });
}

/** The same, but not of one of the two folders itself: they are not the app's to remove or replace. */
export function entryAddress(address: string): string {
  if ([documentDirectory, cacheDirectory].includes(`${address.replace(/\/+$/, "")}/`))
    throw new DeviceError({ code: "denied", message: "The app needs this folder" });
  return ownAddress(address);
}

/** Of anything that can be read. What was shipped is laid into a file first where the system has none. */
export async function readableAddress(address: string): Promise<string> {
  if (address.startsWith(assetDirectory)) {
    const module = shipped[decodeURIComponent(address.slice(assetDirectory.length))];
    const asset = module === undefined ? null : await Asset.fromModule(module).downloadAsync();
    if (!asset?.localUri) throw new DeviceError({ code: "missing", message: "There is no such file" });
    return asset.localUri;
  }
  return isOwn(address) ? ownAddress(address) : address;
}

/** As the system's own functions take it. */
export const plainPath = (realAddress: string): string =>
  decodeURIComponent(realAddress.replace(/^file:\/\//, ""));

export const isOwn = (address: string): boolean =>
  [documentDirectory, cacheDirectory].some((folder) => `${address}/`.startsWith(folder));

function isBelow(rest: string): boolean {
  return rest.split("/").every((segment) => {
    const name = decodeURIComponent(segment);
    return name !== "." && name !== ".." && !/[/\0]/.test(name);
  });
}
