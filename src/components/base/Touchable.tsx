// The base of all pressable controls: handles touch, mouse and keyboard, with visual feedback. Use `Button` and
// `ListRow` where they fit, and this component for controls with their own look, such as book cards.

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
