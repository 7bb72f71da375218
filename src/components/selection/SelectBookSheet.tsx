import { useState } from "react";
import { StyleSheet, View } from "react-native";
import type { Book } from "@/kit/records/records";
import { useT } from "@/locales/i18n";
import { toast } from "@/services/toast";
import { type SelectBookMode, useManagerStore } from "@/stores/managerStore";
import { refreshLibrary } from "@/stores/refreshLibrary";
import { Button } from "../base/Button";
import { EmptyGeneralPage } from "../base/EmptyGeneralPage";
import { RecordList } from "../base/RecordList";
import { SearchField } from "../base/SearchField";
import { Tick } from "../base/Tick";
import { Touchable } from "../base/Touchable";
import { BookLine } from "../books/BookListItem";
import { AddToCollectionSheet } from "../collections/AddToCollectionSheet";
import { addToShelf } from "../details/bookActions";
import { hydrateBooks } from "../library/hydrateBooks";
import { AppSheet } from "../sheets/AppSheet";
import { ConfirmSheet } from "../sheets/ConfirmSheet";
import { SheetButtons } from "../sheets/SheetButtons";
import { closeSheetNamed } from "../sheets/sheetRequests";
import { ShelfPickerSheet } from "../shelves/ShelfPickerSheet";
import { batchChangeCover, batchDelete, batchDownload } from "./batchActions";
import { useBookChoice } from "./useBookChoice";

const titles: Record<SelectBookMode, string> = {
  multiSelect: "Select books",
  shelf: "Select books",
  deleteInvalid: "Clear invalid books",
  deleteDuplicate: "Clear duplicate books",
};

/** More books than this can be searched. */
const SHORT_LIST = 10;

const close = () => closeSheetNamed("selectBookSheet");

export function SelectBookSheet() {
  const isShown = useManagerStore((state) => state.currentSheet === "selectBookSheet");
  const mode = useManagerStore((state) => state.selectBookMode);
  return isShown ? <ChoiceSheet key={mode} mode={mode} /> : null;
}

function ChoiceSheet({ mode }: { mode: SelectBookMode }) {
  const t = useT();
  const choice = useBookChoice(mode);
  const { offered, shown, selection } = choice;
  const [asking, ask] = useState<"shelf" | "collection" | "deletion" | null>(null);
  const [isBusy, setBusy] = useState(false);

  const run = async (action: (keys: readonly string[]) => Promise<boolean>) => {
    setBusy(true);
    if (await action(choice.selectedOfOffered()).finally(() => setBusy(false))) close();
  };
  const withSome = (act: () => void) => () =>
    selection.size > 0 ? act() : toast.plain(t("Please select at least one book"), { id: "select" });
  const button = (label: string, onPress: () => void, kind?: "primary" | "dangerous") => (
    <Button
      kind={kind}
      label={t(label)}
      disabled={isBusy}
      onPress={onPress}
      style={kind ? styles.filled : styles.narrow}
    />
  );
  const chosenCount = choice.selectedOfOffered().length;
  const deletion = () => (chosenCount > 0 ? ask("deletion") : run(batchDelete));
  const shelve = (shelf: string) => addToShelf(shelf, [...selection]);
  const isForAll = mode === "multiSelect";
  const isClearing = mode === "deleteInvalid" || mode === "deleteDuplicate";

  return (
    <>
      <AppSheet title={t(titles[mode])} height={600} onDismiss={close}>
        {offered && offered.length > SHORT_LIST && (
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
              <ChoiceRow book={book} isTicked={selection.has(book.key)} onPress={choice.toggle} />
            )}
          />
        )}
        <SheetButtons>
          <Button label={t("Cancel")} onPress={close} style={styles.narrow} />
          {isForAll &&
            button(
              "Download",
              withSome(() => run(batchDownload)),
            )}
          {isForAll && button("Delete", deletion)}
          {button(choice.isAllSelected ? "Deselect all" : "Select all", choice.toggleAll)}
          {isClearing ? button("Delete", deletion, "dangerous") : <View style={styles.lineBreak} />}
          {isForAll &&
            button(
              "Change cover",
              withSome(() => run(batchChangeCover)),
            )}
          {!isClearing &&
            button(
              "Add to collection",
              withSome(() => ask("collection")),
            )}
          {isForAll &&
            button(
              "Add to shelf",
              withSome(() => ask("shelf")),
              "primary",
            )}
          {mode === "shelf" &&
            button("Confirm", () => shelve(useManagerStore.getState().currentShelfName), "primary")}
        </SheetButtons>
      </AppSheet>
      {asking === "shelf" && <ShelfPickerSheet canSearch onPick={shelve} onClose={() => ask(null)} />}
      {asking === "deletion" && (
        <ConfirmSheet
          title={`${t("Delete")} (${chosenCount})`}
          text={t(
            "The selected books will be removed from the library on all your devices. Their files and notes are kept.",
          )}
          onConfirm={() => run(batchDelete)}
          onClose={() => ask(null)}
        />
      )}
      {asking === "collection" && (
        <AddToCollectionSheet
          bookKeys={[...selection]}
          onAdded={() => {
            close();
            void refreshLibrary();
          }}
          onClose={() => ask(null)}
        />
      )}
    </>
  );
}

function ChoiceRow({
  book,
  isTicked,
  onPress,
}: {
  book: Book;
  isTicked: boolean;
  onPress: (key: string) => void;
}) {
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

const styles = StyleSheet.create({
  empty: { flex: 1, justifyContent: "center", overflow: "hidden" },
  lineBreak: { width: "100%" },
  filled: { paddingHorizontal: 14 },
  narrow: { paddingHorizontal: 4 },
  row: { flexDirection: "row", alignItems: "center", gap: 15, paddingVertical: 8, paddingHorizontal: 20 },
});
