// Detects a file's format, and the chapter parser for TXT books.

import { files } from "@/device/storage/files";
import { type ContentParser, ContentRegxConfig } from "@/kit/config/contentRegxConfig";
import { supportedFormats } from "@/kit/library/supportedFormats";
import { ConfigService } from "@/kit/settings/configService";
import { getExtension } from "@/kit/util/mimeTypes";

const formats: ReadonlySet<string> = new Set(supportedFormats);
const afterLastDot = (text: string): string => text.slice(text.lastIndexOf(".") + 1);

/** The format's extension in lower case. For an unsupported file: the extension in its path, or "". */
export async function getFileExtension(name: string, path: string, mimeType: string): Promise<string> {
  const byType = getExtension(mimeType);
  const found = [afterLastDot(path).toLowerCase(), afterLastDot(name).toLowerCase(), byType].find(
    (extension) => formats.has(extension),
  );
  if (found === "cbz") return comicExtension(path);
  if (found !== undefined) return found;
  return (await files.info(path)).exists ? afterLastDot(path).toLowerCase() : byType;
}

/**
 * Many comics were packed as RAR or 7z and named .cbz; the reader of CBZ files only understands ZIP, and of that no
 * newer kind of packing than Deflate.
 */
async function comicExtension(path: string): Promise<string> {
  const head = await files.readBytes(path, 0, 10);
  const start = String.fromCharCode(...head.subarray(0, 4));
  if (start === "Rar!") return "cbr";
  const packing = start === "PK\x03\x04" ? (head[8] ?? 0) : 0;
  return start === "7z\xbc\xaf" || packing > 8 ? "cb7" : "cbz";
}

/**
 * The regular expression for chapter headings in TXT books: from the parser chosen for this book, or from the default
 * parser. Empty for other formats.
 */
export function getParserRegex(extension: string, bookKey = ""): string {
  if (!extension.toLowerCase().endsWith("txt")) return "";
  const rules = ConfigService.getObjectConfig<{ defaultTxtParser?: string }>(bookKey, "bookRules", {});
  const name = rules.defaultTxtParser || "Default parser";
  const own = Object.values(ConfigService.getAllObjectConfig<ContentParser>("txtParsers"));
  // The user's parsers come first, so they override built-in ones of the same name.
  return [...own, ...ContentRegxConfig].find((parser) => parser?.value === name)?.regex ?? "";
}
