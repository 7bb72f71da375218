// The app's side of `drives.mjs`: one file up or down, through the facade.

import { SyncUtil } from "@/kit/drives/syncUtil";

/** Returns the time in milliseconds, including the login. */
export async function move(type: string, record: Record<string, string>, way: "up" | "down", name: string) {
  const drive = new SyncUtil(type, record, { patience: 10 });
  const start = performance.now();
  const isDone = await (way === "up"
    ? drive.uploadFile(name, name, "book")
    : drive.downloadFile(name, "copy", "book"));
  const time = performance.now() - start;
  await drive.closeClients();
  if (!isDone) throw drive.lastFailure;
  return time;
}
