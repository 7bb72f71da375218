// The user's text rules, applied to a text: replace or delete what matches a pattern. The reader engine
// uses them on the displayed text, read-aloud on what it speaks, so this file imports nothing.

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

/** The global expression that finds a rule's matches, or null when the user's pattern is no valid one. */
export function textRuleMatcher(rule: Pick<TextRule, "pattern" | "matchType">): RegExp | null {
  const source =
    rule.matchType === "regex" ? rule.pattern : rule.pattern.replace(/[.*+?^${}()|[\]\\]/g, "\\$&");
  try {
    return new RegExp(source, "g");
  } catch {
    return null;
  }
}

/** What takes the place of one match. */
export function textRuleReplacement(
  rule: Pick<TextRule, "type" | "matchType" | "replacement">,
  match: readonly (string | undefined)[],
): string {
  if (rule.type === "delete") return "";
  const replacement = rule.replacement ?? "";
  if (rule.matchType !== "regex") return replacement;
  // "$$" is a dollar sign and "$12" the twelfth group. All else stays as written, "$&" too.
  return replacement.replace(/\$(\$|\d+)/g, (_, mark: string) =>
    mark === "$" ? "$" : (match[Number(mark)] ?? ""),
  );
}

/** Applies the rules one after another; highlight rules leave a text as it is. */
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
