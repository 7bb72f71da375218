// A sheet with many rows to choose from and a search field. It can open above another sheet.

import { BottomSheetScrollView } from "@gorhom/bottom-sheet";
import { useState } from "react";
import { useWindowDimensions } from "react-native";
import { useT } from "@/locales/i18n";
import type { TextKey } from "@/locales/textKey";
import { ListRow } from "../base/ListRow";
import { SearchField } from "../base/SearchField";
import { AppSheet } from "./AppSheet";

export interface PickerItem {
  id: string;
  /** The translated text. */
  label: string;
  subLabel?: string;
}

export interface PickerRequest {
  title: TextKey;
  items: readonly PickerItem[];
  /** The id of the current value. */
  current?: string;
  /** The sheet's height. By default it fills most of the window. */
  snapPoint?: number;
  onSelect: (item: PickerItem) => void;
}

export function SearchablePickerSheet({ config, onClose }: { config: PickerRequest; onClose: () => void }) {
  const { title, items, current, snapPoint, onSelect } = config;
  const t = useT();
  const window = useWindowDimensions();
  const [search, setSearch] = useState("");
  const listed = items.filter(({ label }) => label.toLowerCase().includes(search.toLowerCase()));
  return (
    <AppSheet title={t(title)} height={snapPoint ?? window.height * 0.7} onDismiss={onClose}>
      <SearchField placeholder={t("Search from options", { count: items.length })} onChangeText={setSearch} />
      <BottomSheetScrollView keyboardShouldPersistTaps="handled">
        {listed.map((item) => (
          <ListRow
            key={item.id}
            label={item.label}
            detail={item.subLabel}
            isChosen={item.id === current}
            onPress={() => {
              onClose();
              onSelect(item);
            }}
          />
        ))}
      </BottomSheetScrollView>
    </AppSheet>
  );
}
