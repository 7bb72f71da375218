// The app-wide sheet with a list to choose from. The chosen entry goes into the store's `sheetValue`.

import Feather from "@expo/vector-icons/Feather";

import { useTheme } from "expo-router/react-navigation";
import { useRef, useState } from "react";
import { FlatList, Keyboard, Pressable, StyleSheet, View } from "react-native";
import { useT } from "@/locales/i18n";
import { type ListSheetRequest, type SheetEntry, useManagerStore } from "@/stores/managerStore";
import { Text } from "../base/Text";
import { useAccent } from "../base/themes";
import { AppSheet } from "./AppSheet";
import { SheetTextField } from "./SheetTextField";
import { listSheetName } from "./sheetRequests";
import { useRequestKey } from "./useRequestKey";

export function GeneralListSheet() {
  const isShown = useManagerStore((state) => state.currentSheet === listSheetName);
  const request = useManagerStore((state) => state.sheetListConfig);
  const key = useRequestKey(request);
  return isShown ? <ListSheet key={key} request={request} /> : null;
}

/** More entries than this can be searched, and wait until the sheet has opened. */
const longList = 20;

function ListSheet({ request }: { request: ListSheetRequest }) {
  const t = useT();
  const isLong = request.list.length > longList;
  const [isOpen, setOpen] = useState(false);
  const [searchText, setSearchText] = useState("");
  const [isSearching, setSearching] = useState(false);
  const hasAnswered = useRef(false);

  const close = () => {
    const { currentSheet, sheetListConfig, setCurrentSheet } = useManagerStore.getState();
    // Another sheet may have opened while this one moved away.
    if (currentSheet === listSheetName && sheetListConfig === request) setCurrentSheet("");
  };
  const choose = (entry: SheetEntry) => {
    // The rows can still be pressed while the sheet moves away.
    if (hasAnswered.current) return;
    hasAnswered.current = true;
    useManagerStore.getState().setSheetValue(entry);
    close();
  };
  const toggleSearch = () => {
    Keyboard.dismiss();
    if (isSearching) setSearchText("");
    setSearching(!isSearching);
  };

  const wanted = isSearching ? searchText.toLowerCase() : "";
  const found = request.list.filter((entry) => entry.label.toLowerCase().includes(wanted));

  return (
    <AppSheet
      title={request.title}
      height={request.height}
      canDrag={request.isDismiss}
      onOpen={() => setOpen(true)}
      onDismiss={close}
    >
      {isLong && (
        <View style={styles.search}>
          <SheetTextField
            value={searchText}
            onChangeText={setSearchText}
            onSubmitEditing={() => setSearching(true)}
            placeholder={t("Search from options", { count: request.list.length })}
            style={styles.field}
          />
          <SearchButton isSearching={isSearching} onPress={toggleSearch} />
        </View>
      )}
      <FlatList
        data={isLong && !isOpen ? [] : found}
        keyExtractor={(entry: SheetEntry, index: number) => `${entry.value}-${index}`}
        renderItem={({ item }: { item: SheetEntry }) => (
          <ListRow entry={item} isCurrent={item.value === request.defaultValue} onChoose={choose} />
        )}
        initialNumToRender={16}
        windowSize={5}
        maxToRenderPerBatch={16}
        updateCellsBatchingPeriod={50}
        keyboardShouldPersistTaps="always"
      />
    </AppSheet>
  );
}

function SearchButton({ isSearching, onPress }: { isSearching: boolean; onPress: () => void }) {
  const t = useT();
  const { colors } = useTheme();
  return (
    <Pressable
      role="button"
      aria-label={t(isSearching ? "Cancel" : "Search")}
      onPress={onPress}
      style={styles.button}
    >
      <Feather name={isSearching ? "x" : "search"} size={20} color={colors.text} />
    </Pressable>
  );
}

interface ListRowProps {
  entry: SheetEntry;
  isCurrent: boolean;
  onChoose: (entry: SheetEntry) => void;
}

function ListRow({ entry, isCurrent, onChoose }: ListRowProps) {
  const t = useT();
  const accent = useAccent();
  const isChosen = useManagerStore((state) => state.sheetValue?.value === entry.value);
  const isMarked = isCurrent || isChosen;
  return (
    <Pressable
      role="button"
      aria-current={isMarked}
      onPress={() => onChoose(entry)}
      style={({ pressed }) => [styles.row, pressed && styles.pressed]}
    >
      <Text style={[styles.label, isMarked && { color: accent.text }]}>{t(entry.label)}</Text>
    </Pressable>
  );
}

const styles = StyleSheet.create({
  search: { flexDirection: "row", alignItems: "center", paddingHorizontal: 20, paddingBottom: 8, gap: 8 },
  field: { flex: 1 },
  button: { width: 44, height: 44, alignItems: "center", justifyContent: "center" },
  row: { minHeight: 48, justifyContent: "center", paddingHorizontal: 20, paddingVertical: 8 },
  pressed: { opacity: 0.5 },
  label: { fontSize: 16, textAlign: "center" },
});
