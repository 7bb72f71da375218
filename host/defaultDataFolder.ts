/*
 * Picks the per-user data folder by the conventions of macOS, Windows or, for every other system,
 * XDG.
 */
import { homedir, platform } from "node:os";
import { join } from "node:path";

/** Where this system keeps a program's data. */
export function defaultDataFolder(): string {
  const home = homedir();
  if (platform() === "darwin") return join(home, "Library", "Application Support", "Veldo Reader");
  if (platform() === "win32")
    return join(process.env.APPDATA ?? join(home, "AppData", "Roaming"), "Veldo Reader");
  // With `||`, an empty variable counts as unset too.
  return join(process.env.XDG_DATA_HOME || join(home, ".local", "share"), "veldo-reader");
}
