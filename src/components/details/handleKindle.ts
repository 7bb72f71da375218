// Sends a book to a Kindle device by e-mail, through the account server.

import type { Book } from "@/kit/records/records";
import { ConfigService } from "@/kit/settings/configService";
import { i18n } from "@/locales/i18n";
import { sendToKindle } from "@/services/account/readerApi";
import { getServerRegion } from "@/services/account/serverRegion";
import { showFailure } from "@/services/account/sessionClient";
import { bookPath } from "@/services/library/libraryFolders";
import { toast } from "@/services/toast";
import { ensureBookFile } from "./bookFileActions";

const formats = ["doc", "docx", "html", "htm", "rtf", "txt", "pdf", "epub"];
/**
 * Passed to each toast in this module, so all the messages about a sending share one id.
 */
const sending = { id: "send" };

/**
 * Kept at module level, so while one sending is pending a call for another book or device also
 * returns at once.
 */
let isSending = false;

export async function handleKindle(book: Book, device: string): Promise<void> {
  if (isSending) return;
  isSending = true;
  try {
    await send(book, ConfigService.getObjectConfig(device, "kindleDevices", { value: "" }).value);
  } catch (error) {
    console.error("The book could not be sent", error);
    toast.error(i18n.t("Operation failed"), sending);
  } finally {
    isSending = false;
  }
}

/**
 * Checks format, then size, then the file itself, so a book that cannot be sent is refused before
 * anything is fetched or uploaded. A refusal returns normally; only exceptions reach the catch in
 * `handleKindle`.
 */
async function send(book: Book, email: string): Promise<unknown> {
  const { t } = i18n;
  const format = book.format.toLowerCase();
  if (!formats.includes(format)) {
    return toast.error(t("Only DOCX, HTML, HTM, RTF, TXT, PDF, EPUB files are supported"), sending);
  }
  // With 10 the limit is 10,485,760 bytes, with 25 it is 26,214,400; a book of exactly that size
  // still passes.
  const megabytes = getServerRegion() === "china" ? 10 : 25;
  if (book.size > megabytes * 1024 * 1024)
    return toast.error(t("File size limit", { count: megabytes }), sending);
  if (!(await ensureBookFile(book))) return;
  toast.loading(t("Sending..."), sending);
  const reply = await sendToKindle(bookPath(book), email, `${book.name}.${format}`);
  if (reply?.code === 200) return toast.success(t("Sent successfully"), sending);
  // Without a reply it ends here with no further toast from this function.
  return reply && showFailure("Sending failed, error code", reply, sending);
}
