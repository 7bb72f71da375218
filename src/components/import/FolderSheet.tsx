// A folder browser for choosing a folder on this device.

import { useTheme } from "expo-router/react-navigation";
import { useCallback, useEffect, useState } from "react";
import { FlatList, StyleSheet, View } from "react-native";
import { browseFolders, type FolderChoice, pickFolder } from "@/device/storage/folders";
import { supportedFormats } from "@/kit/library/supportedFormats";
import { useT } from "@/locales/i18n";
import { toast } from "@/services/toast";
import { useManagerStore } from "@/stores/managerStore";
import { Button } from "../base/Button";
import { ListRow } from "../base/ListRow";
import { Text } from "../base/Text";
import { AppSheet } from "../sheets/AppSheet";
import { folderSheetName } from "./chooseFolder";

/**
 * `Sheet` is mounted only while it is the current one, so each opening starts again without a
 * place.
 */
export function FolderSheet() {
  const isShown = useManagerStore((state) => state.currentSheet === folderSheetName);
  return isShown ? <Sheet /> : null;
}

/**
 * Compares in lower case and with the dot, so "A.TXT" matches a format "txt" but "mytxt" does not.
 */
const isBook = (name: string): boolean =>
  supportedFormats.some((format) => name.toLowerCase().endsWith(`.${format}`));
/**
 * Splits at both kinds of slash and skips empty parts: "/books/novels/" gives "novels". A bare "/"
 * has no parts left and is returned as it is.
 */
const nameOf = (path: string): string => path.split(/[/\\]/).filter(Boolean).at(-1) ?? path;

function Sheet() {
  const t = useT();
  const { colors } = useTheme();
  const [place, setPlace] = useState<FolderChoice | null>(null);

  // Without a path, `browseFolders` picks the starting folder. On failure `place` is left alone,
  // so the user still sees the last folder that could be read.
  const goTo = useCallback(
    (path?: string) =>
      browseFolders(path).then(setPlace, () =>
        toast.error(t("Failed to read folder"), { id: "importFolder" }),
      ),
    [t],
  );
  // `void` keeps the promise from being returned to React, which would take it for a cleanup
  // function.
  useEffect(() => void goTo(), [goTo]);

  // Checks the name first, so that a sheet opened in the meantime is not closed by mistake.
  const close = () => {
    const { currentSheet, setCurrentSheet } = useManagerStore.getState();
    if (currentSheet === folderSheetName) setCurrentSheet("");
  };
  // The value is set before the sheet closes, because `chooseFolder` waits for it only as long as
  // this sheet is current. Closing first could end that wait without an answer.
  const choose = async () => {
    if (!place) return;
    const { setSheetValue } = useManagerStore.getState();
    setSheetValue({ label: nameOf(place.path), value: await pickFolder(place.path) });
    close();
  };
  const books = place?.files.filter(isBook) ?? [];
  // A folder that is its own parent is the top. Before the first folder has been read, going back
  // is disabled too.
  const isTop = !place || place.parent === place.path;

  // The list holds the folders first and then the books, so an index below the number of folders
  // means a folder. With 3 folders, rows 0 to 2 can be opened and row 3 is a book.
  return (
    <AppSheet title={t("Please select a folder to import")} height={560} onDismiss={close}>
      <View style={[styles.place, { borderColor: colors.border }]}>
        <Button
          kind="icon"
          label={t("Back")}
          icon="corner-left-up"
          disabled={isTop}
          onPress={() => goTo(place?.parent)}
        />
        <Text isBold numberOfLines={2} style={styles.path}>
          {/* Unicode isolates keep paths left-to-right in right-to-left languages. */}
          {place && `\u2066${place.path}\u2069`}
        </Text>
      </View>
      <FlatList
        data={[...(place?.folders ?? []), ...books]}
        keyExtractor={(path: string) => path}
        renderItem={({ item, index }: { item: string; index: number }) =>
          index < (place?.folders.length ?? 0) ? (
            <ListRow label={nameOf(item)} icon="folder" leadsOn onPress={() => goTo(item)} />
          ) : (
            // Only whole folders can be chosen.
            <ListRow label={item} icon="book" disabled style={styles.book} />
          )
        }
      />
      <Button
        kind="primary"
        label={`${t("Import")}: ${place ? nameOf(place.path) : ""}`}
        disabled={!place?.path}
        onPress={choose}
        style={styles.choose}
      />
    </AppSheet>
  );
}

/**
 * Books are dimmed, since they only show what the folder contains.
 */
const styles = StyleSheet.create({
  place: { flexDirection: "row", alignItems: "center", paddingHorizontal: 10, borderBottomWidth: 1 },
  path: { flex: 1, fontSize: 15, paddingEnd: 10 },
  book: { opacity: 0.6 },
  choose: { margin: 20, marginTop: 10 },
});
