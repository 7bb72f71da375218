import { chmodSync, renameSync, rmSync, writeFileSync } from "node:fs";
import { whenFreeSync } from "./whenFree";

/** Replaces one of the host's own small files atomically. Only this user may read it. */
export function replaceFile(path: string, content: string | Uint8Array): void {
  const temporary = `${path}.new`;
  try {
    writeFileSync(temporary, content, { flush: true });
    chmodSync(temporary, 0o600);
    whenFreeSync(() => renameSync(temporary, path));
  } catch (error) {
    rmSync(temporary, { force: true });
    throw error;
  }
}
