// A drop-down for the text colour or the background colour, with the built-in colours and the user's own.

import { useTheme } from "expo-router/react-navigation";
import { StyleSheet, View } from "react-native";
import { DropDown } from "@/components/base/DropDown";
import type { PopupEntry } from "@/components/base/PopupMenu";
import { BackgroundColorConfig, FontColorConfig } from "@/components/options/optionTables";
import { useT } from "@/locales/i18n";
import { useReaderStore } from "@/stores/readerStore";
import { hexOf } from "../../readerColors";
import { openOverReader } from "../../session/controls";
import { type ColorSetting, chooseColor } from "./pageColors";

/**
 * Offers the built-in and the user's own colours for one of two settings, along with entries to
 * mix a new colour and to unset the current one. `mode` picks the title and the built-in colours
 * here, and also names the store fields to read and the setting that `chooseColor` changes.
 */
const menus = {
  textColor: { title: "Text color", builtIn: FontColorConfig },
  backgroundColor: { title: "Background color", builtIn: BackgroundColorConfig },
} as const;

/** `mode` is the setting that it edits. */
export function ThemeMenu({ mode }: { mode: ColorSetting }) {
  const t = useT();
  const { title, builtIn } = menus[mode];
  const own = useReaderStore((state) => state[`${mode}List`]);
  const { colors } = useTheme();
  const chosen = useReaderStore((state) => state[mode]);
  // With no colour chosen, the face shows the one from the app's theme.
  const shown = chosen || String(mode === "textColor" ? colors.text : colors.background);
  // The set drops an own colour that repeats a built-in one, which also keeps the entries' keys
  // unique.
  const swatches = [...new Set([...builtIn.map(({ color }) => color), ...own])];

  // `look` is spread last, so a swatch can replace the label as key. Two notations of one colour
  // share a hex label but not a key.
  const entry = (label: string, onPress: () => void, look: Partial<PopupEntry>): PopupEntry => ({
    key: label,
    label,
    onPress,
    ...look,
  });
  const entries = [
    ...swatches.map((color) =>
      entry(hexOf(color), () => chooseColor(mode, color), {
        key: color,
        icon: <Swatch color={color} />,
        isCurrent: hexOf(color) === hexOf(chosen),
      }),
    ),
    entry(t("Custom"), () => openOverReader("/pick-color", { operation: mode }), { icon: "plus" }),
    entry(t("Unset"), () => chooseColor(mode, ""), { icon: "slash" }),
  ];

  return <DropDown title={title} face={<Swatch color={shown} />} entries={entries} />;
}

/**
 * The border in the theme's text colour keeps a swatch visible on a background of its own colour.
 */
function Swatch({ color }: { color: string | undefined }) {
  const { colors } = useTheme();
  return <View style={[styles.swatch, { backgroundColor: color, borderColor: colors.text }]} />;
}

const styles = StyleSheet.create({
  swatch: { width: 22, height: 22, borderRadius: 11, borderWidth: 1 },
});
