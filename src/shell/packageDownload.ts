// Downloads a new version of the app and starts the system's installer.

import { documentDirectory, files } from "@/device/storage/files";
import { installer } from "@/device/system/installer";
import { i18n } from "@/locales/i18n";
import { AppConfig } from "@/services/appConfig";
import { toast } from "@/services/toast";
import type { UpdateRecord } from "@/stores/managerStore";

/**
 * One fixed place, so packages do not pile up.
 */
const target = files.join(documentDirectory, "package", "release.apk");

/**
 * Set from the start of a download until the installer call has ended. It bars a second download
 * and lets cancelPackage reach the first.
 */
let running: AbortController | null = null;

/** Null if the device cannot install packages or the feed has none for it. */
export function packageAddress({ download }: UpdateRecord): string | null {
  if (!installer) return null;
  const packages = fieldOf(download, "android");
  const isSigned = AppConfig.distributionChannel === "android-signed";
  const named = fieldOf(packages, isSigned ? "universal" : installer.kind);
  // Without HTTPS the package could be tampered with.
  if (typeof named !== "string" || !named.startsWith("https://")) return null;
  // For example, "app-universal.apk" becomes "app-signed.apk". An address without that text stays
  // as it is.
  return isSigned ? named.replace("universal.apk", "signed.apk") : named;
}

export async function downloadPackage(address: string): Promise<void> {
  const { t } = i18n;
  if (running) {
    // Has an id of its own, so that it does not replace the progress toast.
    toast.error(t("Downloading, please wait"), { id: "download-error" });
    return;
  }
  const stop = new AbortController();
  running = stop;
  const id = "download";
  try {
    await files.remove(target);
    const { status } = await files.download(address, target, {
      signal: stop.signal,
      onProgress({ done, total }) {
        // Without a known total there is no percentage. Rounding down shows 99 for 999 of 1000
        // bytes, and 100 only at the end.
        if (total > 0)
          toast.loading(t("Downloading", { progress: Math.floor((done * 100) / total) }), { id });
      },
    });
    if (status > 300) throw new Error(`The server answered ${status}`);
    toast.success(t("Download successful"), { id });
    await installer?.install(target);
  } catch (error) {
    // Cancelling ends up here too, but is no failure: the progress toast just goes away.
    if (stop.signal.aborted) {
      toast.dismiss(id);
      return;
    }
    console.error("The new version could not be had", error);
    toast.error(t("Download failed"), { id });
  } finally {
    // Also after a failure, or else each later download would be refused.
    running = null;
  }
}

export const cancelPackage = (): void => running?.abort();

const fieldOf = (record: unknown, name: string): unknown =>
  typeof record === "object" && record ? Reflect.get(record, name) : undefined;
