// What a list shows while it has nothing to show.

import { useTheme } from "expo-router/react-navigation";
import { type ColorValue, StyleSheet, useWindowDimensions, View } from "react-native";
import Svg, { Circle, Path, Rect } from "react-native-svg";
import { useT } from "@/locales/i18n";
import { useReaderStore } from "@/stores/readerStore";
import { Button, type IconName } from "./Button";
import { Text } from "./Text";

/** A way to fill the list. */
export interface Offer {
  icon: IconName;
  /** A text key. */
  label: string;
  onPress: () => void;
}

interface EmptyGeneralPageProps {
  /** A text key. */
  title: string;
  offers?: readonly Offer[];
  height?: number;
  /** In a panel of the reader, whose page has a colour of its own. */
  isReaderSheet?: boolean;
}

export function EmptyGeneralPage({ title, offers, height, isReaderSheet }: EmptyGeneralPageProps) {
  const t = useT();
  const { colors } = useTheme();
  const window = useWindowDimensions();
  const pageColor = useReaderStore((state) => state.textColor);
  const color = (isReaderSheet && pageColor) || colors.text;
  const minHeight = height ?? (offers ? window.height - 288 : 540);
  return (
    <View style={[styles.page, { minHeight }]}>
      <EmptyPicture color={color} />
      <Text style={[styles.title, { color }]}>{t(title)}</Text>
      {offers && (
        <View style={styles.buttons}>
          {offers.map(({ label, ...offer }) => (
            <Button
              key={label}
              {...offer}
              label={t(label)}
              style={[styles.button, { backgroundColor: colors.card }]}
            />
          ))}
        </View>
      )}
    </View>
  );
}

/** An open book with nothing in it. */
function EmptyPicture({ color }: { color: ColorValue }) {
  const stroke = {
    stroke: color,
    strokeWidth: 2.5,
    strokeLinecap: "round",
    strokeLinejoin: "round",
  } as const;
  return (
    <Svg width={156} height={158} viewBox="0 0 156 158" fill="none" opacity={0.45} aria-hidden>
      <Path
        d="M78 62C64 50 44 47 24 50v64c20-3 40 0 54 12 14-12 34-15 54-12V50c-20-3-40 0-54 12Z"
        {...stroke}
      />
      <Path d="M78 62v64M16 59v66c22-4 44-1 62 10 18-11 40-14 62-10V59" {...stroke} />
      <Path
        d="M37 68c9-.6 18 .8 26 4.500M37 82c9-.6 18 .8 26 4.500M119 68c-9-.6-18 .8-26 4.500"
        {...stroke}
        opacity={0.5}
      />
      <Circle cx={78} cy={26} r={5} {...stroke} />
      <Path d="M50 34l4 4M106 34l-4 4M33 24h.01M123 24h.01" {...stroke} />
      <Rect x={60} y={146} width={36} height={2.5} rx={1.25} fill={color} opacity={0.4} />
    </Svg>
  );
}

const styles = StyleSheet.create({
  page: { alignItems: "center", justifyContent: "center", gap: 16, padding: 20 },
  title: { maxWidth: "80%", fontSize: 16, textAlign: "center" },
  buttons: { flexDirection: "row", justifyContent: "center", gap: 20, width: "100%", maxWidth: 480 },
  button: { width: "45%", minHeight: 80, flexDirection: "column", borderRadius: 12 },
});
