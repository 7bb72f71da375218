/*
 * Starts the server and checks what a start leaves in the folders and what can be fetched
 * afterwards. The cache is judged by its size, the web root and the engine's script by requests to
 * the URL that the start returned.
 */
import { beforeEach, expect, it, vi } from "vitest";
import { cacheDirectory, files } from "@/device/storage/files";
import { ConfigService } from "@/kit/settings/configService";
import { getAppCacheSize } from "../app/appSizes";
import { fetchScript } from "./fetchScript";
import { servedFolder, startWebsiteServer, webRoot } from "./websiteServer";

const place = { setServerUrl: vi.fn(), setServerInstance: vi.fn() };
const picture = files.join(cacheDirectory, "temp", "a.png");

// Written anew for each test, because a start may empty the cache.
beforeEach(() => files.write(picture, "x".repeat(2_000)));

// The first limit is about 100 bytes, so the picture's 2,000 exceed it and the cache is emptied.
// The second is about 10,000 and keeps it.
it.each([
  // In gigabytes. Anything that is not a number above 0 means the default of 1.
  ["0.0000001", 0],
  ["0.00001", 2_000],
  ["0", 2_000],
  ["-1", 2_000],
  ["much", 2_000],
])("with a cache limit of %s keeps %i bytes", async (limit, left) => {
  ConfigService.setReaderConfig("autoCleanCacheSize", limit);
  await startWebsiteServer(place);
  expect(await getAppCacheSize()).toBe(left);
});

it("serves the web root and removes files that an earlier run has left there", async () => {
  await files.write(files.join(webRoot, "page.html"), "page");
  await files.write(files.join(servedFolder, "book.epub"), "book");
  const url = await startWebsiteServer(place);
  expect(place.setServerUrl).toHaveBeenLastCalledWith(url);
  expect(url).toMatch(/^http:\/\/[\d.]+:\d+\/[\w-]+$/);
  expect(await (await fetch(`${url}/page.html`)).text()).toBe("page");
  expect((await fetch(`${url}/dav/book.epub`)).status).toBe(404);
  // Files that are added while the server runs are served as well.
  await files.write(files.join(servedFolder, "book.epub"), "new");
  expect(await (await fetch(`${url}/dav/book.epub`)).text()).toBe("new");
});

it("puts the engine's script at the URL from which the page loads it", async () => {
  const url = (await startWebsiteServer(place)) ?? "";
  const injectJavaScript = vi.fn();
  await fetchScript({ current: { injectJavaScript, requestFocus: () => {} } }, url);
  // The address is read out of the injected code, up to the closing quote, so that the test
  // requests just what the page would.
  const [address = ""] = /http[^"]+/.exec(injectJavaScript.mock.lastCall?.[0]) ?? [];
  const script = await (await fetch(address)).text();
  // The length tells the script from a short error answer.
  expect(script.length).toBeGreaterThan(1_000);
});
