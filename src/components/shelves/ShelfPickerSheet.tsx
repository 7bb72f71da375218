// Lets the user choose an existing shelf or create a new one. The name is passed on after the sheet has closed.

import { useState } from "react";
import { FlatList, useWindowDimensions } from "react-native";
import { containsText } from "@/kit/records/searchPattern";
import { useT } from "@/locales/i18n";
import { useManagerStore } from "@/stores/managerStore";
import { createShelf } from "@/stores/shelves";
import { Button } from "../base/Button";
import { EmptyGeneralPage } from "../base/EmptyGeneralPage";
import { ListRow } from "../base/ListRow";
import { SearchField } from "../base/SearchField";
import { AppSheet } from "../sheets/AppSheet";
import { NameSheet } from "../sheets/NameSheet";
import { SheetButtons } from "../sheets/SheetButtons";

interface ShelfPickerSheetProps {
  /**
   * Adds the search field and makes the sheet 70% of the window's height instead of a fixed 480.
   */
  canSearch?: boolean;
  onPick: (shelf: string) => void;
  onClose: () => void;
}

export function ShelfPickerSheet({ canSearch, onPick, onClose }: ShelfPickerSheetProps) {
  const t = useT();
  const window = useWindowDimensions();
  const shelves = useManagerStore((state) => state.sortedShelfList);
  const [wanted, setWanted] = useState("");
  const [isCreating, setCreating] = useState(false);
  // The text is trimmed for the comparison only, so a space typed at either end does not hide a
  // shelf.
  const found = shelves.filter((name) => containsText(name, wanted.trim()));
  // onClose comes before onPick, so whatever onPick opens is asked for when this sheet has already
  // been told to go.
  const pick = (name: string) => {
    onClose();
    onPick(name);
  };
  // Gives NameSheet the reason for a refusal, or undefined once the shelf is made. The name is
  // trimmed before both checks: " Novels " is refused if "Novels" exists. The comparison is exact,
  // so "novels" can stand next to "Novels".
  const create = (typed: string) => {
    const name = typed.trim();
    if (!name) return "Shelf name cannot be empty";
    if (shelves.includes(name)) return "A shelf with this name already exists";
    // Creating does not pick. onPick is called only from a row of the list, which is drawn from
    // the store's sortedShelfList.
    createShelf(name);
    return undefined;
  };
  // The rows must take taps while the keyboard is up; by default the first tap would only close
  // it. NameSheet stands beside AppSheet, so closing it leaves the picker open with its search
  // text.
  return (
    <>
      <AppSheet title={t("Add to shelf")} height={canSearch ? window.height * 0.7 : 480} onDismiss={onClose}>
        {canSearch && (
          <SearchField
            placeholder={t("Search from options", { count: found.length })}
            onChangeText={setWanted}
          />
        )}
        <FlatList
          data={found}
          keyExtractor={(name) => name}
          renderItem={({ item: name }) => <ListRow label={name} onPress={() => pick(name)} />}
          ListEmptyComponent={<EmptyGeneralPage title="Empty" height={220} />}
          keyboardShouldPersistTaps="always"
        />
        <SheetButtons>
          <Button icon="plus" label={t("Create shelf")} onPress={() => setCreating(true)} />
        </SheetButtons>
      </AppSheet>
      {isCreating && (
        <NameSheet
          title="Create shelf"
          placeholder="Please enter shelf name"
          onCreate={create}
          onClose={() => setCreating(false)}
        />
      )}
    </>
  );
}
