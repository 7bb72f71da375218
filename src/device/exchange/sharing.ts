// Hands a file of the app to its user. A phone has a share sheet and a photo library; on a computer both end in the
// browser's downloads.

import { files } from "../storage/files";

export interface ShareOptions {
  /** Of the system's dialog, where there is one. */
  title: string;
  mimeType?: string;
  /** The file stays where it is, so it can be handed over from there, however large it is. */
  isKept?: boolean;
}

export const isSharingAvailable = async (): Promise<boolean> => true;

/** Under the name that it has. The file may be removed as soon as this has ended. */
export async function shareFile(path: string, { isKept }: ShareOptions): Promise<void> {
  if (isKept) startDownload(files.pageAddress(path), path);
  else await download(path);
}

/** Into a folder that the user picks now; false when none is picked. Only Android has such a way out of the app. */
export const saveToFolder: ((path: string) => Promise<boolean>) | undefined = undefined;

/** False when the user does not allow it. */
export async function saveToPhotos(path: string): Promise<boolean> {
  await download(path);
  return true;
}

async function download(path: string): Promise<void> {
  const reply = await fetch(files.pageAddress(path));
  if (!reply.ok) throw new Error(`The file cannot be read: ${reply.status}`);
  const copy = URL.createObjectURL(await reply.blob());
  startDownload(copy, path);
  // The browser may first ask where to keep it.
  setTimeout(() => URL.revokeObjectURL(copy), 600_000);
}

function startDownload(address: string, path: string): void {
  const link = document.createElement("a");
  link.href = address;
  link.download = decodeURIComponent(path.slice(path.lastIndexOf("/") + 1));
  link.click();
}

/** False where the system has no share sheet for texts. Leaving the sheet without a choice is no failure. */
export async function shareText(text: string): Promise<boolean> {
  if (!("share" in navigator)) return false;
  return navigator.share({ text }).then(
    () => true,
    (error: Error) => error.name === "AbortError",
  );
}
