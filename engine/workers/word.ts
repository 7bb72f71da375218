// Parses word processor files.

import { readDoc } from "../book/doc/doc";
import { readDocx } from "../book/docx/docx";
import { readRtf } from "../book/rtf/rtf";
import { pageOf } from "../book/word/html";
import { isRtf } from "../book/word/kinds";
import { isZip, openZip } from "../book/zip";
import { serve } from "./serve";

/**
 * Anything that is neither a zip nor RTF falls through to `readDoc`. An error thrown by a reader
 * reaches the page as a failed answer.
 */
export const jobs = serve({
  read: async (bytes: Uint8Array) =>
    pageOf(isZip(bytes) ? await readDocx(openZip(bytes)) : isRtf(bytes) ? readRtf(bytes) : readDoc(bytes)),
});
