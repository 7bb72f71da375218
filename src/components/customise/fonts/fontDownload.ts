// Downloads featured fonts, one at a time. A download continues when its screen is closed, and is shown again when the
// screen reopens.

import { create } from "zustand";
import type { FeaturedFontEntry } from "@/kit/config/fonts/featuredFonts";
import { i18n, translateIfKnown } from "@/locales/i18n";
import { fontPath } from "@/services/display/customFont";
import { toast } from "@/services/toast";
import { useManagerStore } from "@/stores/managerStore";
import { downloadFailure, downloadFeatured, downloadToast } from "../storageHost";
import { storeFont } from "./ownFonts";
import { type FontPurpose, selectNewFont } from "./selectNewFont";

interface Download {
  id: string;
  /** From 0 to 1. Stays 0 if the server does not send the file's size. */
  progress: number;
  task: AbortController | null;
}

const idle: Download = { id: "", progress: 0, task: null };

export const useFontDownload = create<Download>()(() => idle);

export const labelOf = ({ fontName, style }: FeaturedFontEntry): string =>
  [fontName, ...style.split(" ")].map(translateIfKnown).join(" ");

/**
 * Called when a font's row is pressed. After the download, the font is selected where it was requested for.
 */
export async function downloadOrCancel(entry: FeaturedFontEntry, purpose: FontPurpose): Promise<void> {
  const { id, url } = entry;
  const running = useFontDownload.getState().task;
  if (running) {
    running.abort();
    toast.plain(i18n.t("Download cancelled"), downloadToast);
    return;
  }
  if (useManagerStore.getState().fontList.includes(id)) {
    toast.plain(i18n.t("Font already downloaded"), downloadToast);
    return;
  }
  const task = new AbortController();
  useFontDownload.setState({ id, task });
  try {
    const font = { label: labelOf(entry), value: id, type: "ttf" };
    await downloadFeatured(`/fonts${url}`, fontPath(font), {
      signal: task.signal,
      onProgress: ({ done, total }) => useFontDownload.setState({ progress: total && done / total }),
    });
    storeFont(font);
    await selectNewFont(id, purpose);
    toast.success(i18n.t("Download successful"), downloadToast);
  } catch (error) {
    if (task.signal.aborted) return;
    console.warn("A font could not be downloaded", error);
    toast.error(downloadFailure(error), downloadToast);
  } finally {
    useFontDownload.setState(idle);
  }
}
