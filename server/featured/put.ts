import { mkdir, rename, writeFile } from "node:fs/promises";
import { dirname } from "node:path";
import { whenFree } from "../../host/whenFree";

/** Writes a file whole or not at all: somebody may be asking for it. */
export async function put(path: string, content: Uint8Array): Promise<void> {
  await mkdir(dirname(path), { recursive: true });
  await writeFile(`${path}.part`, content);
  await whenFree(() => rename(`${path}.part`, path));
}
