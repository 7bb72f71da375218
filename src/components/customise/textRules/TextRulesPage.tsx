// The settings page for text rules, which replace, delete or highlight what matches a pattern in books.

import { useEffect, useState } from "react";
import { StyleSheet, View } from "react-native";
import { HighlightStyleTypes } from "@/kit/config/highlightPresets";
import { getAllTextRules } from "@/kit/settings/getTextRules";
import { safeColor } from "@/kit/text/highlightUtil";
import type { TextRule } from "@/kit/text/textRules";
import { type Translate, useT } from "@/locales/i18n";
import { BookUtil } from "@/services/library/bookUtil";
import { DatabaseService } from "@/services/records/databaseService";
import { toast } from "@/services/toast";
import { Button } from "../../base/Button";
import { Text } from "../../base/Text";
import { EntryCard } from "../../settings/EntryCard";
import { SectionTitle } from "../../settings/SectionTitle";
import { SettingsPage } from "../../settings/SettingsPage";
import { openConfirmSheet } from "../../sheets/sheetRequests";
import { deleteRule, matchTypeLabel, type RuleForm, ruleFormOf, ruleKinds } from "./ruleForm";
import { TextRuleSheet } from "./TextRuleSheet";

/**
 * Shows the text rules in one section for each type, in this order, followed by a button to add a
 * rule of each type. The rules are held as a copy of the saved ones, so any change has to be
 * followed by `showChange`, which reads them again. Editing and adding both put a `RuleForm` into
 * state, and its presence opens the sheet. Book names are loaded once and serve both the
 * descriptions on the cards and the sheet's choice of books.
 */
const types = ["replace", "delete", "highlight"] as const;

export function TextRulesPage() {
  const t = useT();
  const bookNames = useBookNames();
  // The function itself is passed, so the saved rules are read on the first render only.
  const [rules, setRules] = useState(getAllTextRules);
  // Null while the sheet is closed. A form made from a rule edits that rule; one made from a type
  // alone starts a new rule.
  const [form, setForm] = useState<RuleForm | null>(null);

  // Runs after a rule was saved or deleted. Books that are already open keep their present text,
  // hence the message. Clearing the form closes the sheet.
  const showChange = () => {
    toast.success(t("Please close the book and reopen it"));
    setRules(getAllTextRules());
    setForm(null);
  };
  // The rule must be deleted before `showChange` reads the rules again, or its card would remain.
  // Declining the question changes nothing.
  const remove = async ({ id }: TextRule) => {
    if (!(await openConfirmSheet(t("Confirm deletion"), "confirmDeleteTextRule"))) return;
    deleteRule(id);
    toast.success(t("Removal successful"));
    showChange();
  };

  return (
    <>
      <SettingsPage title="Text rules management">
        {types.map((type) => {
          // Filtering keeps the saved order within each section; an empty section shows a hint
          // instead.
          const own = rules.filter((rule) => rule.type === type);
          return (
            <View key={type} style={styles.section}>
              <SectionTitle title={ruleKinds[type].section} />
              {own.length === 0 && (
                <Text style={styles.hint}>{t(`No ${ruleKinds[type].name} rules added`)}</Text>
              )}
              {own.map((rule) => (
                <EntryCard
                  key={rule.id}
                  name={`${rule.pattern} (${t(matchTypeLabel(rule.matchType))})`}
                  detail={describe(rule, bookNames, t)}
                  mark={
                    rule.highlightColor && (
                      <View style={[styles.dot, { backgroundColor: safeColor(rule.highlightColor) }]} />
                    )
                  }
                  onEdit={() => setForm(ruleFormOf(rule))}
                  onDelete={() => remove(rule)}
                />
              ))}
            </View>
          );
        })}
        {types.map((type) => (
          <Button
            key={type}
            icon="plus"
            label={t(`Add ${ruleKinds[type].name} rule`)}
            onPress={() => setForm(ruleFormOf({ type }))}
          />
        ))}
      </SettingsPage>
      {form && (
        <TextRuleSheet
          start={form}
          bookNames={bookNames}
          onSaved={showChange}
          onClose={() => setForm(null)}
        />
      )}
    </>
  );
}

/**
 * Builds the second line of a card. A "replace" rule with the replacement "x" for all books gives
 * "Replacement: x · Scope: All books" in English.
 */
function describe(rule: TextRule, bookNames: ReadonlyMap<string, string>, t: Translate): string {
  const { type, scope, bookKey, bookName, replacement, highlightStyle } = rule;
  // Prefers the name stored with the rule, then the name loaded for its key, then the key itself,
  // so a book that is no longer known can still be identified. For any other scope this is false
  // and the text falls back to "All books".
  const book = scope === "book" && (bookName || (bookKey && (bookNames.get(bookKey) || bookKey)));
  // Undefined if the rule has no known highlight style; the entry is then left out.
  const style = HighlightStyleTypes.find(({ value }) => value === highlightStyle);
  const facts = [
    type === "replace" && `${t("Replacement")}: ${replacement}`,
    style && `${t("Highlight style")}: ${t(style.label)}`,
    `${t("Scope")}: ${book || t("All books")}`,
  ];
  // Drops the entries that do not apply, so no separator stands beside a gap.
  return facts.filter(Boolean).join(" · ");
}

/** The names of all books by key, sorted by name. */
function useBookNames(): ReadonlyMap<string, string> {
  // Empty until the names are loaded. Cards rendered before that use the name stored with the
  // rule, or the key.
  const [names, setNames] = useState<ReadonlyMap<string, string>>(new Map());
  useEffect(() => {
    // Reads the keys, then the names for them. The entries are sorted before the map is made
    // because a `Map` keeps the order of insertion, and the sheet builds its list of books from
    // that order.
    void DatabaseService.getAllRecordKeys("books")
      .then((keys) => BookUtil.getBookNamesMapByKeys(keys))
      .then((read) =>
        setNames(new Map(Object.entries(read).sort(([, one], [, other]) => one.localeCompare(other)))),
      );
  }, []);
  return names;
}

const styles = StyleSheet.create({
  section: { marginBottom: 10 },
  hint: { opacity: 0.6, marginBottom: 12 },
  dot: { width: 10, height: 10, borderRadius: 5 },
});
