import { chmodSync, renameSync, rmSync, writeFileSync } from "node:fs";

/** Writes a small file of the host's own, whole or not at all; only this user may read it. */
export function replaceFile(path: string, content: string | Uint8Array): void {
  const temporary = `${path}.new`;
  try {
    writeFileSync(temporary, content, { flush: true });
    chmodSync(temporary, 0o600);
    renameSync(temporary, path);
  } catch (error) {
    rmSync(temporary, { force: true });
    throw error;
  }
}
