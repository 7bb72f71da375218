// A confirmation sheet that can open above another sheet. The action runs after it has closed.

import { ScrollView, StyleSheet } from "react-native";
import { useT } from "@/locales/i18n";
import { ListRow } from "../base/ListRow";
import { Text } from "../base/Text";
import { AppSheet } from "./AppSheet";

interface ConfirmSheetProps {
  /** The translated title. */
  title: string;
  /** An explanation of the consequences, translated. */
  text?: string;
  onConfirm: () => void;
  onClose: () => void;
}

export function ConfirmSheet({ title, text, onConfirm, onClose }: ConfirmSheetProps) {
  const t = useT();
  const confirm = () => {
    onClose();
    onConfirm();
  };
  return (
    <AppSheet title={title} height={text ? 260 : 200} onDismiss={onClose}>
      <ScrollView>
        {text ? <Text style={styles.text}>{text}</Text> : null}
        <ListRow label={t("Confirm")} onPress={confirm} />
        <ListRow label={t("Cancel")} onPress={onClose} />
      </ScrollView>
    </AppSheet>
  );
}

const styles = StyleSheet.create({ text: { paddingHorizontal: 20, paddingVertical: 8, opacity: 0.7 } });
