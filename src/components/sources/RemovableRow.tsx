// A row with a button beside it that removes it, after a question.

import { StyleSheet, View } from "react-native";
import { useT } from "@/locales/i18n";
import { Button } from "../base/Button";
import { ListRow, type ListRowProps } from "../base/ListRow";
import { openConfirmSheet } from "../sheets/sheetRequests";

/**
 * Everything but onRemove goes on to ListRow, so the row may have a press of its own beside the
 * delete button.
 */
export function RemovableRow({ onRemove, ...row }: ListRowProps & { onRemove: () => void }) {
  const t = useT();
  const confirm = async () => {
    // Removal happens only after a yes; any other answer leaves the row alone.
    if (await openConfirmSheet(t("Confirm deletion"), "confirmRemoveSource")) onRemove();
  };
  // A row that cannot be pressed is plain text, so focus skips it and goes to the delete button.
  // This is spread after the caller's props and therefore overrides a role given there.
  const asText = row.onPress ? {} : ({ role: "none", focusable: false, tabIndex: -1 } as const);
  return (
    <View style={styles.line}>
      <ListRow {...row} {...asText} style={styles.row} />
      <Button
        kind="icon"
        icon="trash-2"
        label={t("Delete {{name}}", { name: row.label })}
        onPress={confirm}
      />
    </View>
  );
}

const styles = StyleSheet.create({
  line: { flexDirection: "row", alignItems: "center", paddingEnd: 8 },
  row: { flex: 1, paddingEnd: 4 },
});
