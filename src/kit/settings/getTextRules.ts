import type { TextRule } from "../text/textRules";
import { ConfigService } from "./configService";

/** The user's rules for a book, in the user's order; without a book, those for all books. */
export function getTextRules(bookKey?: string): TextRule[] {
  const rules = ConfigService.getAllObjectConfig<TextRule>("textRules");
  return ConfigService.getAllListConfig("textRuleList")
    .map((id) => rules[id])
    .filter((rule) => rule !== undefined)
    .filter((rule) => rule.scope === "all" || (!!bookKey && rule.bookKey === bookKey));
}
