// Lets the user choose a highlight style and its colour. The choice becomes the default for new notes.

import { type ColorValue, type StyleProp, StyleSheet, View, type ViewStyle } from "react-native";
import { HighlightPresetColors, HighlightStyleTypes } from "@/kit/config/highlightPresets";
import { saveNoteHighlightValue } from "@/kit/settings/highlightSettings";
import type { HighlightValue } from "@/kit/text/highlightUtil";
import { useT } from "@/locales/i18n";
import { Touchable } from "../base/Touchable";
import { ColorDots } from "./ColorDots";
import { HighlightStylePreview } from "./HighlightStylePreview";

/**
 * Puts a tab for each highlight style at the start of a row and the colour dots of the active
 * style at its end. The parent owns the value: a tap on a tab or a dot produces a full style and
 * colour, which goes to the parent and is saved as the default for notes. The dots change to
 * another style once the parent passes the new value back in.
 */
interface HighlightPickerProps {
  value: HighlightValue;
  onValueChange: (value: HighlightValue) => void;
  textColor: ColorValue;
  style?: StyleProp<ViewStyle>;
}

export function HighlightPicker({ value, onValueChange, textColor, style }: HighlightPickerProps) {
  const t = useT();
  // Tabs and dots both go through here, so a choice cannot reach the parent without being saved as
  // well.
  const choose = (chosen: HighlightValue) => {
    onValueChange(chosen);
    saveNoteHighlightValue(chosen);
  };
  // The empty growing view between tabs and dots takes up the free width, which pushes the dots to
  // the end.
  return (
    <View style={[styles.row, style]}>
      {HighlightStyleTypes.map(({ value: styleType, label }) => {
        const isActive = styleType === value.styleType;
        // Presets belong to a style, so another style starts with its own first colour instead of
        // taking over the current one. The active tab keeps the current colour: with the third
        // underline colour chosen, tapping the underline tab again reports that third colour, not
        // the first.
        const color = isActive ? value.color : HighlightPresetColors[styleType][0];
        return (
          <Touchable
            key={styleType}
            aria-label={t(label)}
            aria-current={isActive}
            onPress={() => choose({ styleType, color })}
            style={styles.tab}
          >
            <View style={[styles.ring, isActive ? { borderColor: textColor } : styles.resting]}>
              <HighlightStylePreview {...{ styleType, textColor }} color={color} />
            </View>
          </Touchable>
        );
      })}
      <View style={styles.room} />
      <ColorDots styleType={value.styleType} chosen={value} ringColor={textColor} onChoose={choose} />
    </View>
  );
}

const styles = StyleSheet.create({
  row: { flexDirection: "row", alignItems: "center" },
  tab: { width: 40, height: 44, alignItems: "center", justifyContent: "center" },
  ring: { borderWidth: 1.5, borderRadius: 18, padding: 1 },
  resting: { borderColor: "transparent", opacity: 0.5 },
  room: { flex: 1 },
});
