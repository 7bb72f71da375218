// Passes a text on: to the clipboard, or to whomever the user shares it with.

import { setStringAsync } from "expo-clipboard";
import { shareText } from "@/device/exchange/sharing";
import { i18n } from "@/locales/i18n";
import { toast } from "./toast";

export async function copyText(text: string): Promise<void> {
  if (await setStringAsync(text)) toast.success(i18n.t("Copied to clipboard"));
  else toast.error(i18n.t("Operation failed"));
}

/** Without a share sheet the clipboard is the way to other programs. */
export async function shareOrCopyText(text: string): Promise<void> {
  if (!(await shareText(text))) await copyText(text);
}
