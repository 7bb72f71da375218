import type { TextRule } from "../text/textRules";
import { ConfigService } from "./configService";

/** In the user's order. */
export function getAllTextRules(): TextRule[] {
  const rules = ConfigService.getAllObjectConfig<TextRule>("textRules");
  return ConfigService.getAllListConfig("textRuleList")
    .map((id) => rules[id])
    .filter((rule) => rule !== undefined);
}

/** The user's rules for a book; without a book, those for all books. */
export function getTextRules(bookKey?: string): TextRule[] {
  return getAllTextRules().filter((rule) => rule.scope === "all" || (!!bookKey && rule.bookKey === bookKey));
}
