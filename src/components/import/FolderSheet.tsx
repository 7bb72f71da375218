// The folders of this device, to walk through and choose from.

import Feather from "@expo/vector-icons/Feather";
import { useTheme } from "expo-router/react-navigation";
import { useCallback, useEffect, useState } from "react";
import { FlatList, Pressable, StyleSheet, View } from "react-native";
import { browseFolders, type FolderChoice, pickFolder } from "@/device/folders";
import { useT } from "@/locales/i18n";
import { toast } from "@/services/toast";
import { useManagerStore } from "@/stores/managerStore";
import { Text } from "../base/Text";
import { useAccent } from "../base/themes";
import { AppSheet } from "../sheets/AppSheet";
import { folderSheetName } from "./chooseFolder";

export function FolderSheet() {
  const isShown = useManagerStore((state) => state.currentSheet === folderSheetName);
  return isShown ? <Sheet /> : null;
}

const nameOf = (path: string): string => path.split(/[/\\]/).filter(Boolean).at(-1) ?? path;

function Sheet() {
  const t = useT();
  const { colors } = useTheme();
  const accent = useAccent();
  const [place, setPlace] = useState<FolderChoice | null>(null);

  const goTo = useCallback(
    (path?: string) =>
      browseFolders(path).then(setPlace, () =>
        toast.error(t("Failed to read folder"), { id: "importFolder" }),
      ),
    [t],
  );
  useEffect(() => void goTo(), [goTo]);

  const close = () => {
    const { currentSheet, setCurrentSheet } = useManagerStore.getState();
    if (currentSheet === folderSheetName) setCurrentSheet("");
  };
  const choose = async () => {
    if (!place) return;
    const { setSheetValue } = useManagerStore.getState();
    setSheetValue({ label: nameOf(place.path), value: await pickFolder(place.path) });
    close();
  };
  const isTop = !place || place.parent === place.path;

  return (
    <AppSheet title={t("Please select a folder to import")} height={560} onDismiss={close}>
      <View style={[styles.place, { borderColor: colors.border }]}>
        <Pressable
          role="button"
          aria-label={t("Back")}
          aria-disabled={isTop}
          disabled={isTop}
          onPress={() => goTo(place?.parent)}
          style={[styles.up, isTop && styles.faded]}
        >
          <Feather name="corner-left-up" size={20} color={colors.text} />
        </Pressable>
        <Text isBold numberOfLines={2} style={styles.path}>
          {/* Also in a language from the right, a path is read from the left. */}
          {place && `\u2066${place.path}\u2069`}
        </Text>
      </View>
      <FlatList
        data={place?.folders ?? []}
        keyExtractor={(path: string) => path}
        renderItem={({ item }: { item: string }) => (
          <Pressable role="button" onPress={() => goTo(item)} style={styles.row}>
            <Feather name="folder" size={20} color={accent.text} />
            <Text numberOfLines={1} style={styles.name}>
              {nameOf(item)}
            </Text>
            <Feather name="chevron-right" size={18} color={colors.notification} />
          </Pressable>
        )}
      />
      <Pressable
        role="button"
        disabled={!place}
        onPress={choose}
        style={[styles.choose, { backgroundColor: colors.text }]}
      >
        <Text isBold numberOfLines={1} style={[styles.name, styles.centred, { color: colors.card }]}>
          {`${t("Import")}: ${place ? nameOf(place.path) : ""}`}
        </Text>
      </Pressable>
    </AppSheet>
  );
}

const styles = StyleSheet.create({
  place: { flexDirection: "row", alignItems: "center", paddingHorizontal: 10, borderBottomWidth: 1 },
  up: { width: 44, height: 44, alignItems: "center", justifyContent: "center" },
  faded: { opacity: 0.3 },
  path: { flex: 1, fontSize: 15, paddingEnd: 10 },
  row: { flexDirection: "row", alignItems: "center", minHeight: 48, gap: 12, paddingHorizontal: 22 },
  name: { flex: 1, fontSize: 16 },
  centred: { textAlign: "center" },
  choose: {
    flexDirection: "row",
    alignItems: "center",
    minHeight: 48,
    margin: 20,
    marginTop: 10,
    paddingHorizontal: 20,
    borderRadius: 24,
  },
});
