// A sheet of a settings page with rows to pick from. It closes first and then hands over what was picked.

import { BottomSheetScrollView } from "@gorhom/bottom-sheet";
import { ListRow } from "../base/ListRow";
import { AppSheet } from "./AppSheet";

interface PickerRow {
  value: string;
  /** As it is shown. */
  label: string;
}

interface PickerSheetProps {
  /** As it is shown. */
  title: string;
  rows: readonly PickerRow[];
  current: string;
  onPick: (value: string) => void;
  /** The sheet has gone, or is to go. */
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
