const { mkdirSync } = require("node:fs");
const { join } = require("node:path");
const { FileStore } = require("@expo/metro-config/file-store");
const { getConfig } = require("expo/config");
const { getDefaultConfig } = require("expo/metro-config");

const config = getDefaultConfig(__dirname);
// Metro builds in whatever its cache holds, and the usual place for it is a folder that all accounts of a computer share.
// Here it also goes with the packages that it was made from.
const cache = join(__dirname, "node_modules", ".cache", "metro");
mkdirSync(cache, { recursive: true });
config.cacheStores = [new FileStore({ root: cache })];
config.fileMapCacheDirectory = cache;

// The engine's files are among the assets.
config.resolver.assetExts.push("wasm", "txt", "zip");

// Libraries that also run in Node name its modules; on a phone they never get to use them.
config.resolver.resolveRequest = (context, name, platform) =>
  platform !== "web" && name.startsWith("node:")
    ? { type: "empty" }
    : context.resolveRequest(context, name, platform);

// A module runs when something of it is used for the first time: the first screen needs about half of them.
const { getTransformOptions } = config.transformer;
config.transformer.getTransformOptions = async (...build) => {
  const options = await getTransformOptions?.(...build);
  return { ...options, transform: { ...options?.transform, inlineRequires: true } };
};

// Both are written into the transformed files, which Metro would take from its cache when only they have changed.
const settings = Object.entries(process.env).filter(([name]) => name.startsWith("EXPO_PUBLIC_"));
config.cacheVersion = JSON.stringify([getConfig(__dirname).exp, settings.sort()]);

module.exports = config;
