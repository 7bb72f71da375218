// Downloads featured fonts and backgrounds from the storage server.

import { type DownloadOptions, files } from "@/device/storage/files";
import { buildSettings } from "@/kit/config/buildSettings";
import { Refusal } from "@/kit/util/refusal";
import { i18n } from "@/locales/i18n";
import { getServerRegion } from "@/services/account/serverRegion";
import { explainOutage } from "@/services/explainFailure";
import { useManagerStore } from "@/stores/managerStore";

/** A shared toast id, so that each message replaces the previous one. */
export const downloadToast = { id: "download" };

const currentHost = () => storageHost(useManagerStore.getState().isAuthed);

export const storageHost = (isAuthed: boolean): string =>
  isAuthed && getServerRegion() === "china" ? buildSettings.storageCNUrl : buildSettings.storageUrl;

/**
 * Downloads a file; `path` is relative to the server's address. Throws if the download fails, and leaves no incomplete
 * file.
 */
export async function downloadFeatured(path: string, to: string, options?: DownloadOptions): Promise<void> {
  // Without compression, so that `Content-Length` is the file's size.
  const headers = { "Cache-Control": "no-transform", "Accept-Encoding": "identity" };
  const url = currentHost() + path;
  const { status } = await files.download(url, to, { ...options, headers });
  if (status >= 300) throw new Refusal(`The storage host answered ${status} for ${path}`, status);
}

/** The translated error message for a failed download. */
export function downloadFailure(error: unknown): string {
  const status = error instanceof Refusal ? error.status : 0;
  if (status === 404) return i18n.t("This file is not on the server.");
  if (status === 503)
    return i18n.t("The server could not get this file. It needs a connection to the internet.");
  return explainOutage(currentHost(), error);
}
