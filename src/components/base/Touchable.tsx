// What answers to a finger, the mouse and the keys, and shows it. `Button` and `ListRow` are made of it; it is used
// alone for what has a look of its own, such as a book's card.

import type { ReactNode, Ref } from "react";
import {
  Pressable,
  type PressableProps,
  type StyleProp,
  StyleSheet,
  type View,
  type ViewStyle,
} from "react-native";
import { linkKeys, tickKeys } from "@/device/screen/keys";

export interface TouchableProps extends Omit<PressableProps, "style" | "children"> {
  ref?: Ref<View>;
  style?: StyleProp<ViewStyle>;
  children?: ReactNode;
}

const keysOfRole = new Map([
  ["link", linkKeys],
  ["checkbox", tickKeys],
  ["radio", tickKeys],
  ["switch", tickKeys],
]);

export function Touchable({ style, ...props }: TouchableProps) {
  return (
    <Pressable
      role="button"
      {...keysOfRole.get(props.role ?? "")}
      {...props}
      style={({ pressed }) => [props.disabled && styles.disabled, style, pressed && styles.pressed]}
    />
  );
}

const styles = StyleSheet.create({ pressed: { opacity: 0.6 }, disabled: { opacity: 0.35 } });
