// Converts between a text rule's form and its record.

import { HighlightPresetColors } from "@/kit/config/highlightPresets";
import { createKey } from "@/kit/records/recordKey";
import { ConfigService } from "@/kit/settings/configService";
import type { HighlightValue } from "@/kit/text/highlightUtil";
import { type TextRule, textRuleMatcher } from "@/kit/text/textRules";
import type { TextKey } from "@/locales/textKey";

export interface RuleForm extends Pick<TextRule, "type" | "matchType" | "pattern" | "scope"> {
  /** The id of the rule being edited; missing for a new one. */
  id?: string;
  replacement: string;
  highlight: HighlightValue;
  bookKey: string;
}

export const ruleKinds = {
  replace: { name: "replacement", section: "Replacement rules" },
  delete: { name: "deletion", section: "Deletion rules" },
  highlight: { name: "highlight", section: "Highlight rules" },
} as const;

export const matchTypeLabel = (type: TextRule["matchType"]) =>
  type === "regex" ? "Regular expression" : "Plain text";

export function ruleFormOf(rule: Pick<TextRule, "type"> & Partial<TextRule>): RuleForm {
  const { id, type, pattern = "", replacement = "", matchType = "plain", scope = "all", bookKey = "" } = rule;
  const highlight = {
    styleType: rule.highlightStyle || "background",
    color: rule.highlightColor || HighlightPresetColors.background[0],
  };
  return { id, type, pattern, replacement, matchType, scope, bookKey, highlight };
}

/** What is wrong with the form, if anything. */
export function validationErrorOf(form: RuleForm): TextKey | undefined {
  const pattern = form.pattern.trim();
  if (!pattern) return "Please enter match pattern";
  if (form.type === "replace" && !form.replacement.trim()) return "Please enter replacement";
  if (form.scope === "book" && !form.bookKey) return "Please select a book";
  return textRuleMatcher({ ...form, pattern }) ? undefined : "Invalid regex pattern";
}

/** Saves the rule. An edited rule keeps its position, a new one is added at the top. */
export function saveRule(form: RuleForm, bookName: string): void {
  const { id = createKey(), type, matchType, scope, bookKey, highlight } = form;
  const rule: TextRule = {
    id,
    type,
    // Without its blank, a deleted word would leave two.
    pattern: type === "delete" ? form.pattern.trimStart() : form.pattern.trim(),
    matchType,
    scope,
    ...(type === "replace" && { replacement: form.replacement.trim() }),
    ...(type === "highlight" && { highlightStyle: highlight.styleType, highlightColor: highlight.color }),
    ...(scope === "book" && { bookKey, bookName }),
  };
  ConfigService.setObjectConfig(id, rule, "textRules");
  if (!form.id) ConfigService.setListConfig(id, "textRuleList");
}

export function deleteRule(id: string): void {
  ConfigService.deleteListConfig(id, "textRuleList");
  ConfigService.deleteObjectConfig(id, "textRules");
}
