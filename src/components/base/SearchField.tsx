// A field whose list follows every letter. Its button only puts a phone's keyboard away.

import { useTheme } from "expo-router/react-navigation";
import { Keyboard, StyleSheet, type TextInputProps, View } from "react-native";
import { useT } from "@/locales/i18n";
import { SheetTextField } from "../sheets/SheetTextField";
import { Button } from "./Button";

export type SearchFieldProps = Pick<
  TextInputProps,
  "placeholder" | "onChangeText" | "autoFocus" | "value"
> & {
  /** For a search that waits until it is asked for. */
  onSearch?: () => void;
};

export function SearchField({ onSearch, ...props }: SearchFieldProps) {
  const t = useT();
  const { colors } = useTheme();
  const search = () => {
    Keyboard.dismiss();
    onSearch?.();
  };
  return (
    <View style={styles.row}>
      <SheetTextField
        {...props}
        role="searchbox"
        onSubmitEditing={onSearch && search}
        returnKeyType="search"
        style={[styles.field, { backgroundColor: colors.card, borderColor: colors.notification }]}
      />
      <Button kind="icon" icon="search" label={t("Search")} onPress={search} style={styles.button} />
    </View>
  );
}

const styles = StyleSheet.create({
  row: { marginHorizontal: 20, marginBottom: 10, justifyContent: "center" },
  field: { borderRadius: 22, paddingStart: 16, paddingEnd: 48 },
  button: { position: "absolute", end: 4 },
});
