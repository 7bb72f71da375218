// Asks for the name of a new item. It can open above another sheet.

import { useRef } from "react";
import { StyleSheet, type TextInput, View } from "react-native";
import { useT } from "@/locales/i18n";
import type { TextKey } from "@/locales/textKey";
import { toast } from "@/services/toast";
import { Button } from "../base/Button";
import { AppSheet } from "./AppSheet";
import { FormTextField, useForm } from "./formFields";
import { SheetButtons } from "./SheetButtons";

interface NameSheetProps {
  title: TextKey;
  placeholder: TextKey;
  /** Creates the item, or returns what is wrong with the name. */
  onCreate: (name: string) => TextKey | undefined;
  /**
   * Called after the item was created, and also on Cancel or dismissal.
   */
  onClose: () => void;
}

export function NameSheet({ title, placeholder, onCreate, onClose }: NameSheetProps) {
  const t = useT();
  // Belongs to this mount, so a sheet that is mounted again starts with an empty name.
  const form = useForm(() => ({ name: "" }));
  const field = useRef<TextInput>(null);
  const confirm = () => {
    // The name is passed on as typed, neither trimmed nor checked for being empty, so `onCreate`
    // has to judge both. No result means that the item exists and the sheet can close.
    const problem = onCreate(form.getState().name);
    if (!problem) return onClose();
    toast.plain(t(problem), { id: "newName" });
    // With a problem the sheet stays open and keeps the text. Focus returns to the field because
    // pressing the button may have taken it away.
    field.current?.focus();
  };
  return (
    <AppSheet title={t(title)} height={300} isForm onOpen={() => field.current?.focus()} onDismiss={onClose}>
      <View style={styles.form}>
        <FormTextField
          form={form}
          name="name"
          ref={field}
          placeholder={t(placeholder)}
          maxLength={100}
          onSubmitEditing={confirm}
        />
      </View>
      <SheetButtons>
        <Button label={t("Cancel")} onPress={onClose} />
        <Button kind="primary" label={t("Confirm")} onPress={confirm} />
      </SheetButtons>
    </AppSheet>
  );
}

const styles = StyleSheet.create({ form: { flex: 1, paddingHorizontal: 20 } });
