// Text in the theme's colour, with the app's font and font scale.

import { useTheme } from "expo-router/react-navigation";
import { createContext, useContext } from "react";
import {
  Text as PlainText,
  type TextProps as PlainTextProps,
  StyleSheet,
  type TextStyle,
} from "react-native";
import { fontFamily } from "@/device/screen/fontFamily";
import { textRoom } from "@/device/screen/textRoom";
import { textStart } from "@/device/screen/textStart";
import { shorten } from "@/kit/text/bookTexts";
import { useManagerStore } from "@/stores/managerStore";

/** A context with the largest font size, after scaling, for all texts in places with limited room. */
export const MaxFontSize = createContext(Number.POSITIVE_INFINITY);

export interface TextProps extends PlainTextProps {
  isBold?: boolean;
  /** Like `MaxFontSize`, for this text only. */
  maxFontSize?: number;
}

/** Even of a text that shows two lines, all is laid out. */
const longest = 100_000;
const longestLine = 1_000;

export function Text({ style, isBold, maxFontSize, children, ...rest }: TextProps) {
  const { colors } = useTheme();
  const systemFont = useManagerStore((state) => state.systemFont);
  const scale = useManagerStore((state) => state.systemFontSize);
  const own: TextStyle = StyleSheet.flatten(style) ?? {};
  const bound = useContext(MaxFontSize);
  const size = Math.min((own.fontSize ?? 14) * scale, maxFontSize ?? bound);
  const base: TextStyle = {
    color: colors.text,
    fontFamily: fontFamily(systemFont),
    includeFontPadding: false,
    lineHeight: size * 1.25,
  };
  // With a custom app font, the weight comes from `style`.
  const weight: TextStyle | null = systemFont ? null : { fontWeight: isBold ? "bold" : "normal" };
  const room = textRoom(rest.numberOfLines);
  const most = rest.numberOfLines ? rest.numberOfLines * longestLine : longest;
  return (
    <PlainText {...rest} style={[textStart, room, base, own, weight, { fontSize: size }]}>
      {typeof children === "string" ? shorten(children, most) : children}
    </PlainText>
  );
}
