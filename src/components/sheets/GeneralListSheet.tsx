// The app-wide sheet with a list to choose from. The selected entry is stored in `sheetValue`.

import { useRef, useState } from "react";
import { FlatList, StyleSheet } from "react-native";
import { labelText, useT } from "@/locales/i18n";
import { type ListSheetRequest, type SheetEntry, useManagerStore } from "@/stores/managerStore";
import { ListRow } from "../base/ListRow";
import { SearchField } from "../base/SearchField";
import { Text } from "../base/Text";
import { AppSheet } from "./AppSheet";
import { listSheetName } from "./sheetRequests";
import { useRequestKey } from "./useRequestKey";

/**
 * The key changes with the request object, so the search text and the answered flag of one list do
 * not carry over to the next.
 */
export function GeneralListSheet() {
  const isShown = useManagerStore((state) => state.currentSheet === listSheetName);
  const request = useManagerStore((state) => state.sheetListConfig);
  const key = useRequestKey(request);
  return isShown ? <ListSheet key={key} request={request} /> : null;
}

/** Longer lists get a search field, and are rendered after the opening animation. */
const longList = 20;

function ListSheet({ request }: { request: ListSheetRequest }) {
  const t = useT();
  // A list of 20 entries is still short, one of 21 is long. The whole list counts, not the
  // matches, so the search field stays while the user narrows the results.
  const isLong = request.list.length > longList;
  const [isOpen, setOpen] = useState(false);
  const [searchText, setSearchText] = useState("");
  // Typing alone does not filter. Once a search has started, further typing filters at once, until
  // the search is cleared.
  const [isSearching, setSearching] = useState(false);
  // A ref changes immediately, whereas state would still have its old value for a second press
  // before the next render.
  const hasAnswered = useRef(false);

  // Compares the request as well as the name, since a newer list uses the same name.
  const close = () => {
    const { currentSheet, sheetListConfig, setCurrentSheet } = useManagerStore.getState();
    // Another sheet may have opened during the closing animation.
    if (currentSheet === listSheetName && sheetListConfig === request) setCurrentSheet("");
  };
  const choose = (entry: SheetEntry) => {
    // Rows can still be pressed during the closing animation.
    if (hasAnswered.current) return;
    hasAnswered.current = true;
    // The answer has to be stored before closing. `waitForSheetResult` resolves to null as soon as
    // it sees the sheet closed without an answer.
    useManagerStore.getState().setSheetValue(entry);
    close();
  };

  // Every text contains the empty string, so without a search all entries are found.
  const wanted = isSearching ? searchText.toLowerCase() : "";
  // The search matches both the translated and the English text.
  const found = request.list.filter((entry) =>
    [labelText(entry), entry.label].some((text) => text.toLowerCase().includes(wanted)),
  );

  // A long list stays empty until `onOpen`. The row keys include the index because two entries may
  // have the same value.
  return (
    <AppSheet
      title={request.title}
      height={request.height}
      canDrag={request.isDismiss}
      onOpen={() => setOpen(true)}
      onDismiss={close}
    >
      {isLong && (
        <SearchField
          onChangeText={setSearchText}
          placeholder={t("Search from options", { count: request.list.length })}
          onSearch={() => setSearching(true)}
          onClear={isSearching ? () => setSearching(false) : undefined}
        />
      )}
      <FlatList
        data={isLong && !isOpen ? [] : found}
        ListHeaderComponent={request.text ? <Text style={styles.text}>{request.text}</Text> : null}
        keyExtractor={(entry: SheetEntry, index: number) => `${entry.value}-${index}`}
        renderItem={({ item }: { item: SheetEntry }) => (
          <ListRow
            label={labelText(item)}
            detail={item.detail}
            isChosen={item.value === request.defaultValue}
            onPress={() => choose(item)}
          />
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

const styles = StyleSheet.create({ text: { paddingHorizontal: 20, paddingVertical: 8, opacity: 0.7 } });
