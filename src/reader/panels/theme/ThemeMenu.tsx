// Shows the colour of the text or of the page, and drops down the others: the built-in ones, then the user's.

import { useTheme } from "expo-router/react-navigation";
import { StyleSheet, View } from "react-native";
import { Chevron } from "@/components/base/Chevron";
import { type PopupEntry, PopupMenu, usePopup } from "@/components/base/PopupMenu";
import { Touchable } from "@/components/base/Touchable";
import { BackgroundColorConfig, FontColorConfig } from "@/components/options/optionTables";
import { SettingRow } from "@/components/settings/SettingsRows";
import { useT } from "@/locales/i18n";
import { useReaderStore } from "@/stores/readerStore";
import { hexOf } from "../../readerColors";
import { openOverReader } from "../../session/menu";
import { type ColorMode, chooseColor } from "./pageColors";

const menus = {
  textColor: { title: "Text color", builtIn: FontColorConfig },
  backgroundColor: { title: "Background color", builtIn: BackgroundColorConfig },
};

/** A whole row of a settings page. */
export function ThemeMenu({ mode }: { mode: ColorMode }) {
  const t = useT();
  const { colors } = useTheme();
  const { anchor, place, open, close } = usePopup();
  const { title, builtIn } = menus[mode];
  const own = useReaderStore((state) => state[`${mode}List`]);
  const chosen = useReaderStore((state) => state[mode]);
  const swatches = [...new Set([...builtIn.map(({ color }) => color), ...own])];

  const entry = (label: string, act: () => void, look: Partial<PopupEntry>): PopupEntry => ({
    key: label,
    label,
    ...look,
    onPress: () => {
      close();
      act();
    },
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

  return (
    <SettingRow title={title}>
      <Touchable
        ref={anchor}
        aria-label={t(title)}
        aria-expanded={!!place}
        onPress={open}
        style={styles.anchor}
      >
        <Swatch color={chosen || swatches[0]} />
        <Chevron color={colors.text} />
      </Touchable>
      {place && (
        <PopupMenu
          title={t(title)}
          anchor={place}
          entries={entries}
          colors={{ text: colors.text, background: colors.card }}
          onClose={close}
        />
      )}
    </SettingRow>
  );
}

function Swatch({ color }: { color: string | undefined }) {
  const { colors } = useTheme();
  return <View style={[styles.swatch, { backgroundColor: color, borderColor: colors.text }]} />;
}

const styles = StyleSheet.create({
  anchor: { flexDirection: "row", alignItems: "center", minHeight: 44, gap: 6, paddingStart: 20 },
  swatch: { width: 22, height: 22, borderRadius: 11, borderWidth: 1 },
});
