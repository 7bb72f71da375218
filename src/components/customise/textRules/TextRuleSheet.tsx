// The form for adding or changing a text rule.

import Feather from "@expo/vector-icons/Feather";
import { useTheme } from "expo-router/react-navigation";
import { useState } from "react";
import { StyleSheet, View } from "react-native";
import { outsideTrash } from "@/kit/library/trash";
import { useT } from "@/locales/i18n";
import { toast } from "@/services/toast";
import { ListRow } from "../../base/ListRow";
import { HighlightMenu } from "../../notes/HighlightMenu";
import { SettingsRows } from "../../settings/SettingsRows";
import { FormEntry, FormSheet } from "../../sheets/FormSheet";
import { SheetTextField } from "../../sheets/SheetTextField";
import { openListSheet } from "../../sheets/sheetRequests";
import { matchTypeLabel, type RuleForm, ruleKinds, saveRule, validationErrorOf } from "./ruleForm";

interface TextRuleSheetProps {
  start: RuleForm;
  /** The names of all books by key. */
  bookNames: ReadonlyMap<string, string>;
  onSaved: () => void;
  onClose: () => void;
}

export function TextRuleSheet({ start, bookNames, onSaved, onClose }: TextRuleSheetProps) {
  const t = useT();
  const { colors } = useTheme();
  const [form, setForm] = useState(start);
  const change = (fields: Partial<RuleForm>) => setForm((current) => ({ ...current, ...fields }));
  const { id, type, scope, bookKey } = form;

  const save = () => {
    const fault = validationErrorOf(form);
    if (fault) {
      toast.error(t(fault));
      return;
    }
    saveRule(form, bookNames.get(bookKey) ?? "");
    toast.success(t(id ? "Modification successful" : "Addition successful"));
    onSaved();
  };
  const chooseScope = async () => {
    const listed = outsideTrash([...bookNames.keys()]);
    const books = listed.map((value) => ({
      value,
      label: bookNames.get(value) || value,
      isOwnName: true,
    }));
    const list = [{ value: "", label: "All books" }, ...books];
    const answer = await openListSheet({
      title: t("Scope"),
      list,
      target: "textRuleScope",
      defaultValue: bookKey,
      height: 360,
    });
    if (answer) change({ scope: answer.value ? "book" : "all", bookKey: answer.value });
  };
  const shownScope = scope === "all" ? t("All books") : bookNames.get(bookKey) || bookKey || t("Select book");

  return (
    <FormSheet
      title={`${id ? "Edit" : "Add"} ${ruleKinds[type].name} rule`}
      height={520}
      isNew={!id}
      onSave={save}
      onClose={onClose}
    >
      <FormEntry title="Match type">
        <View role="radiogroup" aria-label={t("Match type")} style={styles.choices}>
          {(["plain", "regex"] as const).map((matchType) => {
            const isChecked = matchType === form.matchType;
            return (
              <ListRow
                key={matchType}
                role="radio"
                aria-checked={isChecked}
                icon={<Feather name={isChecked ? "check-circle" : "circle"} size={20} color={colors.text} />}
                label={t(matchTypeLabel(matchType))}
                onPress={() => change({ matchType })}
                style={styles.choice}
              />
            );
          })}
        </View>
      </FormEntry>
      <FormEntry title="Match pattern">
        <SheetTextField
          placeholder={t("Please enter match pattern")}
          defaultValue={start.pattern}
          onChangeText={(pattern) => change({ pattern })}
        />
      </FormEntry>
      {type === "replace" && (
        <FormEntry title="Replacement">
          <SheetTextField
            placeholder={t("Please enter replacement")}
            defaultValue={start.replacement}
            onChangeText={(replacement) => change({ replacement })}
          />
        </FormEntry>
      )}
      {type === "highlight" && (
        <HighlightMenu
          title="Highlight style"
          value={form.highlight}
          onValueChange={(highlight) => change({ highlight })}
        />
      )}
      <SettingsRows rows={[{ title: "Scope", value: shownScope, onPress: chooseScope }]} />
    </FormSheet>
  );
}

const styles = StyleSheet.create({
  choices: { flexDirection: "row", flexWrap: "wrap", columnGap: 24 },
  choice: { paddingHorizontal: 0, gap: 8 },
});
