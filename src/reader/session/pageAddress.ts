// The address of the engine's page on the local server. A new address reloads the page.

import type { ReaderMode } from "@engine/protocol";
import { isConverted } from "@/kit/library/bookKind";
import type { Book } from "@/kit/records/records";

/** Formats whose libraries load separately: the page reports when they are ready. */
export const separatelyLoadedFormats = ["PDF", "CBR", "CB7"];

interface Page {
  margin: number;
  width: number;
  mode: ReaderMode;
}

/** Without a book: the page that most formats use. */
export function pageAddress(serverUrl: string, { margin, width, mode }: Page, book?: Book): string {
  const query = `mobileMargin=${margin}&width=${width}&readerMode=${mode}`;
  if (!book || !separatelyLoadedFormats.includes(book.format)) return `${serverUrl}/nodep.html?${query}`;
  return `${serverUrl}/withdep.html?${query}&isConvertPDF=${isConverted(book) ? "yes" : "no"}`;
}
