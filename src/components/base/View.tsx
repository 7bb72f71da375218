// A container with the theme's background colour.

import { useTheme } from "expo-router/react-navigation";
import { View as PlainView, type ViewProps } from "react-native";

export function View({ style, ...rest }: ViewProps) {
  const { colors } = useTheme();
  return <PlainView {...rest} style={[{ backgroundColor: colors.background }, style]} />;
}
