// A card for an item on a settings page, such as a text rule, with buttons to edit and delete it.

import { useTheme } from "expo-router/react-navigation";
import type { ReactNode } from "react";
import { StyleSheet, View } from "react-native";
import { useT } from "@/locales/i18n";
import { Button } from "../base/Button";
import { Text } from "../base/Text";

interface EntryCardProps {
  /** Name and detail are translated texts. */
  name: string;
  detail?: string;
  /** Shown before the detail. */
  mark?: ReactNode;
  onEdit?: () => void;
  onDelete?: () => void;
  /** Additional controls at the end of the card. */
  children?: ReactNode;
}

export function EntryCard({ name, detail, mark, onEdit, onDelete, children }: EntryCardProps) {
  const t = useT();
  const { colors } = useTheme();
  return (
    <View style={[styles.card, { backgroundColor: colors.card, borderColor: colors.border }]}>
      <View style={styles.texts}>
        <Text numberOfLines={1} style={styles.name}>
          {name}
        </Text>
        {!!detail && (
          <View style={styles.line}>
            {mark}
            <Text numberOfLines={2} style={styles.detail}>
              {detail}
            </Text>
          </View>
        )}
      </View>
      {onEdit && <Button kind="icon" icon="edit-2" label={`${t("Edit")}: ${name}`} onPress={onEdit} />}
      {onDelete && <Button kind="icon" icon="trash-2" label={`${t("Delete")}: ${name}`} onPress={onDelete} />}
      {children}
    </View>
  );
}

const styles = StyleSheet.create({
  card: {
    minHeight: 55,
    flexDirection: "row",
    alignItems: "center",
    marginBottom: 10,
    paddingStart: 16,
    paddingEnd: 6,
    borderWidth: 1,
    borderRadius: 12,
  },
  texts: { flex: 1, minWidth: 0, gap: 4, paddingVertical: 10, paddingEnd: 10 },
  name: { fontSize: 16 },
  line: { flexDirection: "row", alignItems: "center", gap: 6 },
  detail: { flexShrink: 1, fontSize: 13, opacity: 0.7 },
});
