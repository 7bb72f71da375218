// What a list shows while it has nothing to show.

import { useTheme } from "expo-router/react-navigation";
import { type ColorValue, StyleSheet, useWindowDimensions, View } from "react-native";
import Svg, { Circle, Path, Rect } from "react-native-svg";
import { useT } from "@/locales/i18n";
import { useReaderStore } from "@/stores/readerStore";
import { startImport } from "../import/importSources";
import { Button, type IconName } from "./Button";
import { Text } from "./Text";

interface EmptyGeneralPageProps {
  /** A text key. */
  title: string;
  /** Offers to import books. */
  isShowButton?: boolean;
  height?: number;
  /** In a panel of the reader, whose page has a colour of its own. */
  isReaderSheet?: boolean;
}

export function EmptyGeneralPage({ title, isShowButton, height, isReaderSheet }: EmptyGeneralPageProps) {
  const t = useT();
  const { colors } = useTheme();
  const window = useWindowDimensions();
  const pageColor = useReaderStore((state) => state.textColor);
  const color = (isReaderSheet && pageColor) || colors.text;
  const minHeight = height ?? (isShowButton ? window.height - 288 : 540);
  return (
    <View style={[styles.page, { minHeight }]}>
      <EmptyPicture color={color} />
      <Text style={[styles.title, { color }]}>{t(title)}</Text>
      {isShowButton && (
        <View style={styles.buttons}>
          <ImportButton icon="upload" label="Import local books" source="local" />
          <ImportButton icon="cloud" label="Import cloud books" source="cloud" />
        </View>
      )}
    </View>
  );
}

interface ImportButtonProps {
  icon: IconName;
  label: string;
  source: string;
}

function ImportButton({ icon, label, source }: ImportButtonProps) {
  const t = useT();
  const { colors } = useTheme();
  return (
    <Button
      label={t(label)}
      icon={icon}
      onPress={() => startImport(source)}
      style={[styles.button, { backgroundColor: colors.background }]}
    />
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
  buttons: { flexDirection: "row", justifyContent: "space-between", width: "100%", maxWidth: 480 },
  button: { width: "45%", minHeight: 80, flexDirection: "column", borderRadius: 12 },
});
