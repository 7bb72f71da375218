// What kind of book a file is, and where the chapters of a plain text begin.

import { files } from "@/device/storage/files";
import { type ContentParser, ContentRegxConfig } from "@/kit/config/contentRegxConfig";
import { supportedFormats } from "@/kit/library/supportedFormats";
import { ConfigService } from "@/kit/settings/configService";
import { getExtension } from "@/kit/util/mimeTypes";

const formats: ReadonlySet<string> = new Set(supportedFormats);
const afterLastDot = (text: string): string => text.slice(text.lastIndexOf(".") + 1);

/** In lower case. A file that is no book gives what its address ends with, or nothing. */
export async function getFileExtension(name: string, path: string, mimeType: string): Promise<string> {
  const byType = getExtension(mimeType);
  const found = [afterLastDot(path).toLowerCase(), afterLastDot(name).toLowerCase(), byType].find(
    (extension) => formats.has(extension),
  );
  if (found !== undefined) return found;
  return (await files.info(path)).exists ? afterLastDot(path).toLowerCase() : byType;
}

/** The pattern of a chapter's heading: that of the book's own parser, else of the default one. Only for plain texts. */
export function getParserRegex(text: string, bookKey = ""): string {
  if (!text.toLowerCase().endsWith("txt")) return "";
  const rules = ConfigService.getObjectConfig<{ defaultTxtParser?: string }>(bookKey, "bookRules", {});
  const name = rules.defaultTxtParser || "Default parser";
  const own = Object.values(ConfigService.getAllObjectConfig<ContentParser>("txtParsers"));
  // The user's parser of a name stands before the built-in one.
  return [...own, ...ContentRegxConfig].find((parser) => parser?.value === name)?.regex ?? "";
}
