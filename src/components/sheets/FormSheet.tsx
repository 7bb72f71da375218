// A sheet with a form for adding or changing something on a settings page.

import type { ReactNode } from "react";
import { ScrollView, StyleSheet, View } from "react-native";
import { useT } from "@/locales/i18n";
import type { TextKey } from "@/locales/textKey";
import { Button } from "../base/Button";
import { Text } from "../base/Text";
import { AppSheet } from "./AppSheet";
import { SheetButtons } from "./SheetButtons";

interface FormSheetProps {
  /**
   * Translated here, whereas `FormEntry` takes a title that is already translated.
   */
  title: TextKey;
  height: number;
  /**
   * Only chooses the label of the primary button: "Add" for a new item, "Save" for an existing
   * one.
   */
  isNew: boolean;
  /** The form is being saved. */
  isBusy?: boolean;
  /** An additional button. */
  aside?: ReactNode;
  /**
   * Pressing the primary button calls only this. The sheet stays open until the owner stops
   * rendering it, so input that cannot be saved can be corrected.
   */
  onSave: () => void;
  /**
   * Called by Cancel and when the sheet is dismissed.
   */
  onClose: () => void;
  children: ReactNode;
}

/**
 * The children sit in a scroll view while the buttons stay below it, so a long form never pushes
 * them out of reach.
 */
export function FormSheet({
  title,
  height,
  isNew,
  isBusy,
  aside,
  onSave,
  onClose,
  children,
}: FormSheetProps) {
  const t = useT();
  return (
    <AppSheet title={t(title)} height={height} isForm onDismiss={onClose}>
      <ScrollView contentContainerStyle={styles.form} keyboardShouldPersistTaps="handled">
        {children}
      </ScrollView>
      <SheetButtons aside={aside}>
        <Button label={t("Cancel")} onPress={onClose} />
        <Button kind="primary" label={t(isNew ? "Add" : "Save")} isBusy={isBusy} onPress={onSave} />
      </SheetButtons>
    </AppSheet>
  );
}

/** `title` is already translated. */
export function FormEntry({ title, children }: { title: string; children: ReactNode }) {
  return (
    <View style={styles.entry}>
      <Text style={styles.title}>{title}</Text>
      {children}
    </View>
  );
}

const styles = StyleSheet.create({
  form: { paddingHorizontal: 20 },
  entry: { gap: 6, paddingVertical: 6 },
  title: { fontSize: 16 },
});
