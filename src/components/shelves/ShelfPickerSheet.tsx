// Asks which shelf books go on. It closes first and then hands over the name.

import { useState } from "react";
import { FlatList, useWindowDimensions } from "react-native";
import { useT } from "@/locales/i18n";
import { useManagerStore } from "@/stores/managerStore";
import { EmptyGeneralPage } from "../base/EmptyGeneralPage";
import { ListRow } from "../base/ListRow";
import { SearchField } from "../base/SearchField";
import { AppSheet } from "../sheets/AppSheet";

interface ShelfPickerSheetProps {
  canSearch?: boolean;
  onPick: (shelf: string) => void;
  onClose: () => void;
}

export function ShelfPickerSheet({ canSearch, onPick, onClose }: ShelfPickerSheetProps) {
  const t = useT();
  const window = useWindowDimensions();
  const shelves = useManagerStore((state) => state.sortedShelfList);
  const [wanted, setWanted] = useState("");
  const found = shelves.filter((name) => name.toLowerCase().includes(wanted.trim().toLowerCase()));
  const pick = (name: string) => {
    onClose();
    onPick(name);
  };
  return (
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
    </AppSheet>
  );
}
