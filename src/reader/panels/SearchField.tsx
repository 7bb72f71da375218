// A field to search in a panel, with its button.

import { useTheme } from "expo-router/react-navigation";
import type { ComponentProps } from "react";
import { StyleSheet, View } from "react-native";
import { Button } from "@/components/base/Button";
import { SheetTextField } from "@/components/sheets/SheetTextField";
import { useT } from "@/locales/i18n";
import { faded } from "../readerColors";

/**
 * Lays out a text field and an icon button in one row, passing the field's own props through. The
 * caller holds the state: it says which role the button has and handles the press.
 */
interface SearchFieldProps extends ComponentProps<typeof SheetTextField> {
  /** The button empties the field, instead of searching. */
  isClearing?: boolean;
  /**
   * One handler for both roles. `isClearing` changes only the icon and the label, so the caller
   * has to act by the same flag.
   */
  onButton: () => void;
}

/**
 * The rest props are spread after the return key and the placeholder colour, so a caller can
 * replace those two, but before the style, which stays fixed.
 */
export function SearchField({ isClearing, onButton, ...field }: SearchFieldProps) {
  const t = useT();
  const { colors } = useTheme();
  return (
    <View style={styles.row}>
      <SheetTextField
        returnKeyType="search"
        placeholderTextColor={faded(String(colors.text), 0.5)}
        {...field}
        style={styles.field}
      />
      <Button
        kind="icon"
        icon={isClearing ? "x" : "search"}
        label={t(isClearing ? "Cancel" : "Search")}
        onPress={onButton}
      />
    </View>
  );
}

const styles = StyleSheet.create({
  row: {
    flexDirection: "row",
    alignItems: "center",
    gap: 4,
    paddingStart: 20,
    paddingEnd: 10,
    paddingVertical: 4,
  },
  field: { flex: 1, minWidth: 0 },
});
