// The page of the local server that a book is shown in. Another address loads it anew.

import type { ReaderMode } from "@engine/protocol";
import type { Book } from "@/kit/records/records";
import { ConfigService } from "@/kit/settings/configService";

/** Their part of the engine's page loads by itself and reports when it is ready. */
export const slowFormats = ["PDF", "CBR", "CB7"];

interface Page {
  margin: number;
  width: number;
  mode: ReaderMode;
}

/** Without a book it is the page that most books have. */
export function pageAddress(serverUrl: string, { margin, width, mode }: Page, book?: Book): string {
  const query = `mobileMargin=${margin}&width=${width}&readerMode=${mode}`;
  if (!book || !slowFormats.includes(book.format)) return `${serverUrl}/nodep.html?${query}`;
  const isConverted = ConfigService.getAllListConfig("convertPDFBooks").includes(book.key);
  return `${serverUrl}/withdep.html?${query}&isConvertPDF=${isConverted ? "yes" : "no"}`;
}
