// A control that shows what is chosen, and drops down what else there is.

import Feather from "@expo/vector-icons/Feather";
import { useTheme } from "expo-router/react-navigation";
import type { ReactNode } from "react";
import { StyleSheet } from "react-native";
import { type PopupEntry, PopupMenu, usePopup } from "./PopupMenu";
import { Touchable } from "./Touchable";

interface DropDownProps {
  /** The name of what is chosen here, as it is shown. */
  title: string;
  /** What is chosen, in words and as it looks. */
  value?: string;
  face: ReactNode;
  /** The menu closes before their action. */
  entries?: readonly PopupEntry[];
  /** What is chosen here in another way than from a list. */
  children?: (close: () => void) => ReactNode;
}

export function DropDown({ title, value, face, entries, children }: DropDownProps) {
  const { colors } = useTheme();
  const { anchor, place, open, close } = usePopup();
  return (
    <>
      <Touchable
        ref={anchor}
        aria-label={value ? `${title}: ${value}` : title}
        aria-expanded={place !== null}
        onPress={open}
        style={styles.anchor}
      >
        {face}
        <Feather name="chevron-down" size={18} color={colors.text} />
      </Touchable>
      {place && (
        <PopupMenu
          title={title}
          anchor={place}
          entries={entries?.map((entry) => ({
            ...entry,
            onPress: () => {
              close();
              entry.onPress();
            },
          }))}
          colors={{ text: colors.text, background: colors.card }}
          onClose={close}
        >
          {children?.(close)}
        </PopupMenu>
      )}
    </>
  );
}

const styles = StyleSheet.create({
  anchor: { flexDirection: "row", alignItems: "center", minHeight: 44, gap: 6 },
});
