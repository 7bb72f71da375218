// Hands a conversation to the user as a JSON file.

import { isSharingAvailable, shareFile } from "@/device/exchange/sharing";
import { cacheDirectory, files } from "@/device/storage/files";
import type { AnswerMode, ChatMessage } from "@/kit/account/readerRequest";
import { formatDateToDay } from "@/kit/util/formatting";
import { i18n } from "@/locales/i18n";
import { toast } from "@/services/toast";

/**
 * Fifty letters of four bytes make 200, which leaves 55 for the fixed words and the day. Spreading
 * the string cuts between whole code points, so an emoji is not split. A book called "A/B: C"
 * becomes "A_B_ C".
 */
function exportName(bookName: string, mode: AnswerMode, now: Date): string {
  // Months count from 0, hence the 1. This is the day on the device's clock, while exportedAt is
  // in UTC, so the two can differ around midnight.
  const day = formatDateToDay(`${now.getFullYear()}-${now.getMonth() + 1}-${now.getDate()}`);
  // File systems take 255 bytes, and a letter may need four.
  const name = [...bookName.replace(/[\\/:*?"<>|]/g, "_")].slice(0, 50).join("");
  return `VeldoReader-${mode === "ask" ? "Reading" : "Chat"}-Assistant-${name}-${day}.json`;
}

export async function handleExportChatHistory(
  name: string,
  mode: AnswerMode,
  messages: readonly ChatMessage[],
) {
  if (messages.length === 0) return void toast.plain(i18n.t("Nothing to export"));
  if (!(await isSharingAvailable()))
    return void toast.error(i18n.t("Sharing is not available on this device"));
  const now = new Date();
  const bookName = name || "Unknown";
  // The file must be fully written before it is shared. A failure of either step ends in the same
  // message.
  try {
    const path = files.join(cacheDirectory, exportName(bookName, mode, now));
    await files.write(
      path,
      JSON.stringify({ bookName, mode, exportedAt: now.toISOString(), messages }, null, 2),
    );
    await shareFile(path, { title: i18n.t("Export reading records"), mimeType: "application/json" });
  } catch (error) {
    console.error("The conversation could not be exported", error);
    toast.error(i18n.t("Operation failed"));
  }
}
