// Recognises word processor files by their content, since ".doc" files are often in another format.

import type { BookFile } from "../book";

export function isRtf(bytes: Uint8Array): boolean {
  return /^\W{0,16}\{\\u?rtf/.test(String.fromCharCode(...bytes.subarray(0, 24)).replace("\xef\xbb\xbf", ""));
}

export function isWordFile({ bytes, archive, compound }: BookFile): boolean {
  if (archive) return archive.names.some((name) => /^word[/\\]document\d*\.xml$/i.test(name));
  return compound ? compound.names.includes("WordDocument") : isRtf(bytes);
}

/** Many plain text files have a word processor's extension, and word processors open them. */
export function isTextNamedDoc({ bytes, format }: BookFile): boolean {
  const isControl = (byte: number) => byte < 9 || (byte > 13 && byte < 26);
  return (format === "DOC" || format === "RTF") && !bytes.subarray(0, 4096).some(isControl);
}
