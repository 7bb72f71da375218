// A search field that filters a list while the user types. Its button hides the on-screen keyboard.

import { useTheme } from "expo-router/react-navigation";
import { type ComponentProps, useState } from "react";
import { Keyboard, StyleSheet, View } from "react-native";
import { useT } from "@/locales/i18n";
import { SheetTextField } from "../sheets/SheetTextField";
import { Button } from "./Button";

/**
 * `value` is left out because the field keeps its own text; the parent only learns of it through
 * `onChangeText`.
 */
export interface SearchFieldProps extends Omit<ComponentProps<typeof SheetTextField>, "value"> {
  onChangeText: (text: string) => void;
  /** For searches that only run on request. */
  onSearch?: () => void;
  /** If set, the button clears the field, and calls this afterwards. */
  onClear?: () => void;
}

/**
 * `field` is spread after the role, the submit handler and the return key type, so callers can
 * replace those, but before the value, the change handler and the style, which they cannot.
 */
export function SearchField({ onChangeText, onSearch, onClear, ...field }: SearchFieldProps) {
  const t = useT();
  const { colors } = useTheme();
  const [text, setText] = useState("");
  // Typing and clearing both go through here, which keeps the shown text and the caller's filter
  // in step.
  const change = (typed: string) => {
    setText(typed);
    onChangeText(typed);
  };
  // Without `onSearch`, the button only hides the keyboard, as the list is already filtered. With
  // `onClear`, the button clears instead, and a search starts from the keyboard's submit key.
  const search = () => {
    Keyboard.dismiss();
    onSearch?.();
  };
  // Reports the empty text before calling `onClear`, so the caller's filter is reset by then.
  const clear = () => {
    Keyboard.dismiss();
    change("");
    onClear?.();
  };
  return (
    <View style={styles.row}>
      <SheetTextField
        role="searchbox"
        onSubmitEditing={onSearch && search}
        returnKeyType="search"
        {...field}
        value={text}
        onChangeText={change}
        style={[styles.field, { backgroundColor: colors.card, borderColor: colors.notification }]}
      />
      <Button
        kind="icon"
        icon={onClear ? "x" : "search"}
        label={t(onClear ? "Cancel" : "Search")}
        onPress={onClear ? clear : search}
        style={styles.button}
      />
    </View>
  );
}

const styles = StyleSheet.create({
  row: {
    width: "100%",
    maxWidth: 720,
    alignSelf: "center",
    justifyContent: "center",
    paddingHorizontal: 20,
    marginBottom: 10,
  },
  field: { borderRadius: 22, paddingStart: 16, paddingEnd: 48 },
  button: { position: "absolute", end: 24 },
});
