// Applies the user's text rules, which replace or delete what matches a pattern. The reader engine uses this file for
// the displayed text, and read-aloud for the spoken text. It must not import anything.

export interface TextRule {
  id: string;
  type: "replace" | "delete" | "highlight";
  pattern: string;
  matchType: "plain" | "regex";
  scope: "all" | "book";
  replacement?: string;
  highlightStyle?: string;
  highlightColor?: string;
  bookKey?: string;
  bookName?: string;
}

/** The global regular expression for a rule, or null if the user's pattern is invalid. */
export function textRuleMatcher(rule: Pick<TextRule, "pattern" | "matchType">): RegExp | null {
  const source =
    rule.matchType === "regex" ? rule.pattern : rule.pattern.replace(/[.*+?^${}()|[\]\\]/g, "\\$&");
  try {
    return new RegExp(source, "g");
  } catch {
    return null;
  }
}

/** The replacement for one match, with group references resolved. */
export function textRuleReplacement(
  rule: Pick<TextRule, "type" | "matchType" | "replacement">,
  match: readonly (string | undefined)[],
): string {
  if (rule.type === "delete") return "";
  const replacement = rule.replacement ?? "";
  if (rule.matchType !== "regex") return replacement;
  // "$$" is a dollar sign and "$12" is group 12. Other sequences, such as "$&", are kept as text.
  return replacement.replace(/\$(\$|\d+)/g, (_, mark: string) =>
    mark === "$" ? "$" : (match[Number(mark)] ?? ""),
  );
}

/** Applies the rules in order. Highlight rules do not change the text. */
export function applyTextRulesToText(text: string, rules: readonly TextRule[]): string {
  return rules.reduce(applyRule, text);
}

function applyRule(text: string, rule: TextRule): string {
  const matcher = rule.type === "replace" || rule.type === "delete" ? textRuleMatcher(rule) : null;
  if (!matcher) return text;
  let result = "";
  let end = 0;
  for (const match of text.matchAll(matcher)) {
    result += text.slice(end, match.index) + textRuleReplacement(rule, match);
    end = match.index + match[0].length;
  }
  return result + text.slice(end);
}
