// A menu for choosing a highlight style. Without a `value` it edits and stores the style for quick highlights.

import { useTheme } from "expo-router/react-navigation";
import { StyleSheet, View } from "react-native";
import { HighlightPresetColors, HighlightStyleTypes } from "@/kit/config/highlightPresets";
import { setting } from "@/kit/settings/setting";
import { formatHighlightValue, getHighlightValue, type HighlightValue } from "@/kit/text/highlightUtil";
import type { TextKey } from "@/locales/textKey";
import { DropDown } from "../base/DropDown";
import { storeChoice } from "../settings/storeChoice";
import { ColorDots } from "./ColorDots";
import { HighlightStylePreview } from "./HighlightStylePreview";

/**
 * Shows the current highlight style as the face of a drop-down and, when opened, one row per style
 * with a sample and its colour dots. A tap on a dot passes the style and colour on and closes the
 * menu. The value comes either from the parent or from the stored quick highlight setting, and the
 * default handler writes to that same setting.
 */
interface HighlightMenuProps {
  /** The control's accessible name. */
  title: TextKey;
  value?: HighlightValue;
  /**
   * Pass it together with `value`. With `value` alone, a choice goes to the quick highlight
   * setting while the face keeps showing `value`.
   */
  onValueChange?: (value: HighlightValue) => void;
}

/**
 * The setting holds the formatted form of the value. The component reads it back with
 * getHighlightValue, so the two conversions must stay a pair.
 */
const storeQuickStyle = (value: HighlightValue) =>
  storeChoice("quickHighlightStyle", formatHighlightValue(value));

export function HighlightMenu({ title, value, onValueChange = storeQuickStyle }: HighlightMenuProps) {
  const { colors } = useTheme();
  const shown = value ?? getHighlightValue(setting("quickHighlightStyle"));
  return (
    <DropDown title={title} face={<HighlightStylePreview {...shown} textColor={colors.text} />}>
      {(close) => {
        // One tap settles both style and colour, so there is nothing left to choose and the menu
        // closes.
        const choose = (chosen: HighlightValue) => {
          onValueChange(chosen);
          close();
        };
        // Each row's sample uses the first preset of its style, whatever is chosen. The chosen
        // colour appears on the face and as the ringed dot.
        return HighlightStyleTypes.map(({ value: styleType }) => (
          <View key={styleType} style={styles.row}>
            <HighlightStylePreview
              styleType={styleType}
              color={HighlightPresetColors[styleType][0]}
              textColor={colors.text}
            />
            <View style={styles.dots}>
              <ColorDots styleType={styleType} chosen={shown} ringColor={colors.text} onChoose={choose} />
            </View>
          </View>
        ));
      }}
    </DropDown>
  );
}

const styles = StyleSheet.create({
  row: { flexDirection: "row", alignItems: "center", gap: 8, paddingHorizontal: 12 },
  dots: { flexDirection: "row" },
});
