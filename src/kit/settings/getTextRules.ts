import type { TextRule } from "../text/textRules";
import { ConfigService } from "./configService";

/** All text rules, in the user's order. */
export function getAllTextRules(): TextRule[] {
  const rules = ConfigService.getAllObjectConfig<TextRule>("textRules");
  return ConfigService.getAllListConfig("textRuleList")
    .map((id) => rules[id])
    .filter((rule) => rule !== undefined);
}

/** The text rules for a book, including those for all books. Without a key: only those for all books. */
export function getTextRules(bookKey?: string): TextRule[] {
  return getAllTextRules().filter((rule) => rule.scope === "all" || (!!bookKey && rule.bookKey === bookKey));
}
