// The models or services that the user has added, each with a way to change and to delete it.

import { StyleSheet, View } from "react-native";
import { Button } from "@/components/base/Button";
import { Text } from "@/components/base/Text";
import { dangerColor } from "@/components/base/themes";
import { SectionTitle } from "@/components/settings/SectionTitle";
import { openConfirmSheet } from "@/components/sheets/sheetRequests";
import { useT } from "@/locales/i18n";
import type { TextKey } from "@/locales/textKey";
import { toast } from "@/services/toast";

/**
 * What one row shows and does. The caller builds it from its own record, so the list knows nothing
 * of services or models.
 */
interface AddedRow {
  /**
   * Also the React key of the row, so it must be unique within the list.
   */
  key: string;
  name: string;
  /**
   * Undefined or empty text leaves the line out.
   */
  detail?: string;
  /** It came from another device or a backup, which bring no keys. */
  lacksKey?: boolean;
  /**
   * The list neither waits for it nor catches its errors, so the caller has to tell the user what
   * went wrong.
   */
  edit: () => void;
  /** Rejects when it is still there. */
  remove: () => Promise<void>;
}

interface AddedListProps {
  texts: Record<"title" | "none" | "add", TextKey>;
  /**
   * Shown in the given order. A deleted row goes away only when the caller passes new rows.
   */
  rows: readonly AddedRow[];
  /** The name of the question before a deletion. */
  question: string;
  onAdd: () => void;
}

export function AddedList({ texts, rows, question, onAdd }: AddedListProps) {
  const t = useT();
  // Asks first, then runs the row's own `remove`. Nothing happens when the question is declined.
  const confirm = async ({ remove }: AddedRow) => {
    if (!(await openConfirmSheet(t("Confirm deletion"), question))) return;
    // Success and failure are two arguments of one `then`, so the failure text covers only
    // `remove` itself and not an error from the success toast. A rejected `remove` ends here,
    // which matters because `onPress` does not wait for the promise.
    await remove().then(
      () => toast.success(t("Deletion successful")),
      (error) => {
        console.error("A service or model could not be deleted", error);
        toast.error(t("Deletion failed"));
      },
    );
  };
  // The text for an empty list depends on the rows alone, and the add button stays below in both
  // cases. The spoken labels include the row's name, as "Edit" alone would sound the same in each
  // row.
  return (
    <View style={styles.list}>
      <SectionTitle title={texts.title} />
      {rows.length === 0 && <Text style={styles.faded}>{t(texts.none)}</Text>}
      {rows.map((row) => (
        <View key={row.key} style={styles.row}>
          <View style={styles.names}>
            <Text numberOfLines={1} style={styles.name}>
              {row.name}
            </Text>
            {row.detail ? <Text style={styles.faded}>{row.detail}</Text> : null}
            {row.lacksKey && <Text style={styles.missing}>{t("The key is missing on this device.")}</Text>}
          </View>
          <Button label={t("Edit")} aria-label={`${t("Edit")}: ${row.name}`} onPress={row.edit} />
          <Button
            label={t("Delete")}
            aria-label={`${t("Delete")}: ${row.name}`}
            onPress={() => confirm(row)}
          />
        </View>
      ))}
      <Button kind="primary" icon="plus" label={t(texts.add)} style={styles.add} onPress={onAdd} />
    </View>
  );
}

const styles = StyleSheet.create({
  list: { paddingBottom: 24 },
  row: { flexDirection: "row", alignItems: "center", minHeight: 55, marginEnd: -14 },
  names: { flex: 1, gap: 2 },
  name: { fontSize: 16 },
  faded: { fontSize: 13, opacity: 0.6 },
  missing: { fontSize: 13, color: dangerColor },
  add: { alignSelf: "flex-start", marginTop: 14 },
});
