/*
 * Builds the files inside the page, where a DataTransfer can be made: the bytes cross over as
 * plain numbers, and the drop event gets the object by its handle.
 */
import type { Page } from "playwright-core";

/** Simulates dropping files from the system's file manager. */
export async function dropFiles(page: Page, files: Record<string, Uint8Array>): Promise<void> {
  const list = Object.entries(files).map(([name, bytes]) => ({ name, bytes: [...bytes] }));
  const dataTransfer = await page.evaluateHandle((given) => {
    const transfer = new DataTransfer();
    for (const { name, bytes } of given) transfer.items.add(new File([new Uint8Array(bytes)], name));
    return transfer;
  }, list);
  await page.dispatchEvent("body", "drop", { dataTransfer });
}
