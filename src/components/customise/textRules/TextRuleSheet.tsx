// The form for adding or changing a text rule.

import Feather from "@expo/vector-icons/Feather";
import { useTheme } from "expo-router/react-navigation";
import { StyleSheet, View } from "react-native";
import { useStore } from "zustand";
import { outsideTrash } from "@/kit/library/trash";
import { useT } from "@/locales/i18n";
import { toast } from "@/services/toast";
import { ListRow } from "../../base/ListRow";
import { HighlightMenu } from "../../notes/HighlightMenu";
import { SettingsRows } from "../../settings/SettingsRows";
import { FormEntry, FormSheet } from "../../sheets/FormSheet";
import { FormTextField, useForm } from "../../sheets/formFields";
import { openListSheet } from "../../sheets/sheetRequests";
import { matchTypeLabel, type RuleForm, ruleKinds, saveRule, validationErrorOf } from "./ruleForm";

/**
 * Edits one text rule in a form store that starts from `start`. The fields write to that store,
 * and the sheet renders from it; nothing reaches the saved rules until `save` has validated the
 * form. The same sheet serves for new and existing rules, told apart by whether `id` is empty, and
 * for each rule type, which decides whether the replacement or the highlight fields appear. After
 * a save the caller is told through `onSaved`, and it is up to the caller to close the sheet.
 */
interface TextRuleSheetProps {
  start: RuleForm;
  /** The names of all books by key. */
  bookNames: ReadonlyMap<string, string>;
  /**
   * Called after the rule has been stored, so the caller can read the rules again at once.
   */
  onSaved: () => void;
  onClose: () => void;
}

export function TextRuleSheet({ start, bookNames, onSaved, onClose }: TextRuleSheetProps) {
  const t = useT();
  const { colors } = useTheme();
  const form = useForm(() => start);
  // Subscribes to the whole form, so each change renders the sheet again. `matchType` is renamed
  // because the radio buttons below use that name for their own value.
  const { id, type, matchType: chosenType, scope, bookKey, highlight } = useStore(form);

  // With a validation error, the sheet stays open with its input and nothing is stored.
  const save = () => {
    const rule = form.getState();
    const fault = validationErrorOf(rule);
    if (fault) {
      toast.error(t(fault));
      return;
    }
    // The book's name is stored along with its key. For all books the key is "", which gives an
    // empty name.
    saveRule(rule, bookNames.get(bookKey) ?? "");
    toast.success(t(id ? "Modification successful" : "Addition successful"));
    onSaved();
  };
  // Lets the user choose one book or all of them. The entry with the value "" stands for all books
  // and comes first.
  const chooseScope = async () => {
    // Limits only the books on offer. `bookNames` remains complete, so a rule for a book that is
    // not offered still shows its name.
    const listed = outsideTrash([...bookNames.keys()]);
    const books = listed.map((value) => ({
      value,
      label: bookNames.get(value) || value,
      isOwnName: true as const,
    }));
    const list = [{ value: "", label: "All books" as const }, ...books];
    const answer = await openListSheet({
      title: t("Scope"),
      list,
      target: "textRuleScope",
      defaultValue: bookKey,
      height: 360,
    });
    // Tests the answer and not its value, because "" is a valid choice. Both fields are set
    // together so that they agree: "" gives "all" with no key, and a key gives "book" with that
    // key.
    if (answer) form.setState({ scope: answer.value ? "book" : "all", bookKey: answer.value });
  };
  // A book without a known name is shown by its key; the prompt to select one appears only if the
  // key is empty as well.
  const shownScope = scope === "all" ? t("All books") : bookNames.get(bookKey) || bookKey || t("Select book");

  return (
    <FormSheet
      title={`${id ? "Edit" : "Add"} ${ruleKinds[type].name} rule`}
      height={520}
      isNew={!id}
      onSave={save}
      onClose={onClose}
    >
      <FormEntry title={t("Match type")}>
        <View role="radiogroup" aria-label={t("Match type")} style={styles.choices}>
          {(["plain", "regex"] as const).map((matchType) => {
            // Compares this button's own value with the one in the form, so exactly one of the two
            // can be checked.
            const isChecked = matchType === chosenType;
            return (
              <ListRow
                key={matchType}
                role="radio"
                aria-checked={isChecked}
                icon={<Feather name={isChecked ? "check-circle" : "circle"} size={20} color={colors.text} />}
                label={t(matchTypeLabel(matchType))}
                onPress={() => form.setState({ matchType })}
                style={styles.choice}
              />
            );
          })}
        </View>
      </FormEntry>
      <FormEntry title={t("Match pattern")}>
        <FormTextField form={form} name="pattern" placeholder={t("Please enter match pattern")} />
      </FormEntry>
      {type === "replace" && (
        <FormEntry title={t("Replacement")}>
          <FormTextField form={form} name="replacement" placeholder={t("Please enter replacement")} />
        </FormEntry>
      )}
      {type === "highlight" && (
        <HighlightMenu
          title="Highlight style"
          value={highlight}
          onValueChange={(highlight) => form.setState({ highlight })}
        />
      )}
      <SettingsRows rows={[{ title: "Scope", value: shownScope, onPress: chooseScope }]} />
    </FormSheet>
  );
}

/**
 * The two match types stand side by side and wrap onto a second line if their labels are too long
 * for the width.
 */
const styles = StyleSheet.create({
  choices: { flexDirection: "row", flexWrap: "wrap", columnGap: 24 },
  choice: { paddingHorizontal: 0, gap: 8 },
});
