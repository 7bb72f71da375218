import { existsSync } from "node:fs";
import { delimiter, join } from "node:path";

/** The Chromium that the tests drive: the one named in CHROMIUM, or the first on the path. */
export function findChromium() {
  const names = ["chromium", "chromium-browser", "google-chrome"];
  const folders = (process.env.PATH ?? "").split(delimiter);
  const paths = [
    process.env.CHROMIUM ?? "",
    ...names.flatMap((name) => folders.map((folder) => join(folder, name))),
  ];
  const found = paths.find((path) => path && existsSync(path));
  if (!found) throw new Error("No Chromium found: name it in CHROMIUM");
  return found;
}
