// The sheet for selecting many books, to delete, download or sort them together.

import Feather from "@expo/vector-icons/Feather";
import { useTheme } from "expo-router/react-navigation";
import { useState } from "react";
import { StyleSheet, View } from "react-native";
import type { Book } from "@/kit/records/records";
import { useT } from "@/locales/i18n";
import type { TextKey } from "@/locales/textKey";
import { toast } from "@/services/toast";
import { type SelectBookMode, useManagerStore } from "@/stores/managerStore";
import { refreshLibrary } from "@/stores/refreshLibrary";
import { Button, type IconName } from "../base/Button";
import { EmptyGeneralPage } from "../base/EmptyGeneralPage";
import { RecordList } from "../base/RecordList";
import { SearchField } from "../base/SearchField";
import { Text } from "../base/Text";
import { Tick } from "../base/Tick";
import { Touchable } from "../base/Touchable";
import { dangerColor } from "../base/themes";
import { BookLine } from "../books/BookListItem";
import { AddToCollectionSheet } from "../collections/AddToCollectionSheet";
import { addToShelf } from "../details/bookActions";
import { hydrateBooks } from "../library/hydrateBooks";
import { AppSheet } from "../sheets/AppSheet";
import { ConfirmSheet } from "../sheets/ConfirmSheet";
import { SheetButtons } from "../sheets/SheetButtons";
import { closeSheetNamed } from "../sheets/sheetRequests";
import { ShelfPickerSheet } from "../shelves/ShelfPickerSheet";
import { batchChangeCover, batchDelete, batchDownload, batchJoin } from "./batchActions";
import { useBookChoice } from "./useBookChoice";

/**
 * The type requires a title for each mode, so a mode added to `SelectBookMode` does not compile
 * until it gets one here.
 */
const titles: Record<SelectBookMode, TextKey> = {
  multiSelect: "Select books",
  shelf: "Select books",
  deleteInvalid: "Clear invalid books",
  deleteDuplicate: "Clear duplicate books",
};

/** Longer lists get a search field. */
const SEARCH_THRESHOLD = 10;

/**
 * Shared by the Cancel button, the dismissal of the sheet, a successful `run` and a finished
 * addition to a collection. It names the sheet it wants closed.
 */
const close = () => closeSheetNamed("selectBookSheet");

/**
 * Mounts the content only while this sheet is the current one, so query, selection and second
 * sheet are dropped whenever it closes.
 */
export function SelectBookSheet() {
  const isShown = useManagerStore((state) => state.currentSheet === "selectBookSheet");
  const mode = useManagerStore((state) => state.selectBookMode);
  // The mode is also the key: a change of mode while the sheet is open mounts a new `ChoiceSheet`,
  // so books ticked for one purpose cannot be carried over into a deletion.
  return isShown ? <ChoiceSheet key={mode} mode={mode} /> : null;
}

/**
 * Books and ticks come from `useBookChoice`; this component adds the controls. The mode picks the
 * footer: five actions for "multiSelect", two buttons for "shelf", and a single Delete button for
 * both clearing modes.
 */
function ChoiceSheet({ mode }: { mode: SelectBookMode }) {
  const t = useT();
  const { colors } = useTheme();
  const choice = useBookChoice(mode);
  // `offered` is undefined while loading, and `shown` is empty then, which is why the empty page
  // below tests `offered` to choose between "Loading" and "Empty".
  const { offered, shown, chosen } = choice;
  // One value instead of three flags, so that at most one second sheet can be open over this one.
  const [asking, ask] = useState<"shelf" | "collection" | "deletion" | null>(null);
  const [isBusy, setBusy] = useState(false);

  // Runs a batch action on the chosen books and closes the sheet only if the action resolves to
  // true. After false, as from a failed deletion, the sheet stays open with its ticks for another
  // attempt. `finally` ends the busy state even when the action rejects.
  const run = async (action: (keys: readonly string[]) => Promise<boolean>) => {
    setBusy(true);
    if (await action(chosen).finally(() => setBusy(false))) close();
  };
  // Wraps a handler so that it runs only with a selection. The check happens at the press, so the
  // buttons stay enabled with nothing ticked and answer with a hint instead.
  const withSome = (act: () => unknown) => () =>
    chosen.length > 0 ? act() : toast.plain(t("Please select at least one book"), { id: "select" });
  // Serves two paths: the shelf picker passes the shelf that was picked, while the Confirm button
  // of mode "shelf" passes the store's current shelf.
  const shelve = (shelf: string) => addToShelf(shelf, chosen);
  // Shown for "multiSelect" only. The first two start working at once; the other three open a
  // second sheet that has to be answered first. The label is also the React key and decides the
  // red colour of "Delete", so labels must stay unique.
  const actions: readonly [label: TextKey, icon: IconName, act: () => unknown][] = [
    ["Download", "download-cloud", () => run(batchDownload)],
    ["Change cover", "image", () => run(batchChangeCover)],
    ["Add to collection", "layers", () => ask("collection")],
    ["Add to shelf", "plus", () => ask("shelf")],
    ["Delete", "trash-2", () => ask("deletion")],
  ];

  // The second sheets are siblings of `AppSheet` and not its children. Both clearing modes and
  // "multiSelect" share one confirmation, where only "deleteDuplicate" leads to `batchJoin`, so
  // that the remaining copies inherit what belongs to the removed ones.
  return (
    <>
      <AppSheet title={t(titles[mode])} height={600} isForm closesOnPressOutside onDismiss={close}>
        <View style={styles.bar}>
          <Button label={t("Cancel")} onPress={close} />
          <Button
            label={t(choice.isAllSelected ? "Deselect all" : "Select all")}
            disabled={isBusy}
            onPress={choice.toggleAll}
          />
        </View>
        {offered && offered.length > SEARCH_THRESHOLD && (
          <SearchField
            placeholder={t("Search from options", { count: offered.length })}
            onChangeText={choice.search}
          />
        )}
        {shown.length === 0 ? (
          <View style={styles.empty}>
            <EmptyGeneralPage title={offered ? "Empty" : "Loading"} height={300} />
          </View>
        ) : (
          <RecordList
            keys={shown}
            read={hydrateBooks}
            subject={choice.query}
            renderItem={(book) => (
              <ChoiceRow book={book} isTicked={choice.isTicked(book.key)} onPress={choice.toggle} />
            )}
          />
        )}
        {mode === "multiSelect" ? (
          <View style={styles.actions}>
            {actions.map(([label, icon, act]) => (
              <Touchable
                key={label}
                aria-label={t(label)}
                disabled={isBusy}
                onPress={withSome(act)}
                style={styles.action}
              >
                <Feather name={icon} size={22} color={label === "Delete" ? dangerColor : colors.text} />
                <Text numberOfLines={3} maxFontSize={14} style={styles.label}>
                  {t(label)}
                </Text>
              </Touchable>
            ))}
          </View>
        ) : mode === "shelf" ? (
          <SheetButtons>
            <Button label={t("Add to collection")} onPress={withSome(() => ask("collection"))} />
            <Button
              kind="primary"
              label={t("Confirm")}
              onPress={withSome(() => shelve(useManagerStore.getState().currentShelfName))}
            />
          </SheetButtons>
        ) : (
          <SheetButtons>
            <Button
              kind="dangerous"
              label={t("Delete")}
              disabled={isBusy}
              onPress={withSome(() => ask("deletion"))}
            />
          </SheetButtons>
        )}
      </AppSheet>
      {asking === "shelf" && <ShelfPickerSheet canSearch onPick={shelve} onClose={() => ask(null)} />}
      {asking === "deletion" && (
        <ConfirmSheet
          title={`${t("Delete")} (${chosen.length})`}
          text={t(
            "The selected books will be removed from the library on all your devices. Their files and notes are kept.",
          )}
          onConfirm={() => run(mode === "deleteDuplicate" ? batchJoin : batchDelete)}
          onClose={() => ask(null)}
        />
      )}
      {asking === "collection" && (
        <AddToCollectionSheet
          bookKeys={chosen}
          onAdded={() => {
            // The sheet closes first, and the refresh is not awaited, so closing does not depend
            // on how long the library takes to reload.
            close();
            void refreshLibrary();
          }}
          onClose={() => ask(null)}
        />
      )}
    </>
  );
}

/**
 * `onPress` receives the book's key, so the parent can pass the same `toggle` to every row instead
 * of creating a closure for each book.
 */
function ChoiceRow({
  book,
  isTicked,
  onPress,
}: {
  book: Book;
  isTicked: boolean;
  onPress: (key: string) => void;
}) {
  // The whole row is the checkbox, for touch as well as for screen readers; `Tick` gets no handler
  // and only displays the state.
  return (
    <Touchable
      role="checkbox"
      aria-label={book.name}
      aria-checked={isTicked}
      onPress={() => onPress(book.key)}
      style={styles.row}
    >
      <BookLine book={book} />
      <Tick isTicked={isTicked} />
    </Touchable>
  );
}

/**
 * `flex: 1` in `empty` fills the space of the missing list, which keeps the buttons below at the
 * bottom. In `action` it gives the five actions equal widths, whatever the length of their
 * translated labels.
 */
const styles = StyleSheet.create({
  empty: { flex: 1, justifyContent: "center", overflow: "hidden" },
  bar: { flexDirection: "row", justifyContent: "space-between", paddingHorizontal: 6 },
  actions: { flexDirection: "row", paddingHorizontal: 10, paddingVertical: 8 },
  action: { flex: 1, alignItems: "center", gap: 4, paddingVertical: 6, paddingHorizontal: 2 },
  label: { fontSize: 12, textAlign: "center" },
  row: { flexDirection: "row", alignItems: "center", gap: 15, paddingVertical: 8, paddingHorizontal: 20 },
});
