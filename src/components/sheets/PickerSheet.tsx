// A sheet with rows to choose from. The selected row is passed on after the sheet has closed.

import { BottomSheetScrollView } from "@gorhom/bottom-sheet";
import { ListRow } from "../base/ListRow";
import { AppSheet } from "./AppSheet";

interface PickerRow {
  value: string;
  /** The translated text. */
  label: string;
}

interface PickerSheetProps {
  /** The translated title. */
  title: string;
  rows: readonly PickerRow[];
  current: string;
  onPick: (value: string) => void;
  /** Called when the sheet has closed or has to be unmounted. */
  onClose: () => void;
}

export function PickerSheet({ title, rows, current, onPick, onClose }: PickerSheetProps) {
  return (
    <AppSheet title={title} height={Math.min(500, 150 + (rows.length + 1) * 48)} onDismiss={onClose}>
      <BottomSheetScrollView>
        {rows.map(({ value, label }) => (
          <ListRow
            key={value}
            label={label}
            isChosen={value === current}
            onPress={() => {
              onClose();
              onPick(value);
            }}
          />
        ))}
      </BottomSheetScrollView>
    </AppSheet>
  );
}
