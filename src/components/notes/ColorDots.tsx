// The colours to choose from for a highlight style.

import { type ColorValue, StyleSheet, View } from "react-native";
import { HighlightPresetColors, HighlightStyleTypes } from "@/kit/config/highlightPresets";
import type { HighlightValue } from "@/kit/text/highlightUtil";
import { useT } from "@/locales/i18n";
import { Touchable } from "../base/Touchable";

/**
 * Draws one dot for each preset colour of a single highlight style and reports a tap as a complete
 * style and colour. It holds no state: the parent passes the current value in `chosen`, and the
 * ring moves once the parent renders again with the value it got from `onChoose`. The dots are
 * returned as a bare array, so the parent's layout places them.
 */
interface ColorDotsProps {
  styleType: string;
  chosen: HighlightValue;
  /** The colour of the ring around the selected dot. */
  ringColor: ColorValue;
  onChoose: (value: HighlightValue) => void;
}

export function ColorDots({ styleType, chosen, ringColor, onChoose }: ColorDotsProps) {
  const t = useT();
  const type = HighlightStyleTypes.find(({ value }) => value === styleType);
  // `styleType` is a plain string and may match no known style. Returning here keeps the colour
  // lookup below to known keys.
  if (!type) return null;
  return HighlightPresetColors[type.value].map((color) => {
    // The style must match as well, because HighlightMenu shows the dots of several styles with
    // the same `chosen`. Comparing colours alone could put a ring in more than one row.
    const isChosen = chosen.styleType === styleType && chosen.color === color;
    return (
      <Touchable
        key={color}
        aria-label={`${t(type.label)}: ${color}`}
        aria-current={isChosen}
        onPress={() => onChoose({ styleType, color })}
        style={styles.place}
      >
        <View style={[styles.ring, { borderColor: isChosen ? ringColor : "transparent" }]}>
          <View style={[styles.dot, { backgroundColor: color }]} />
        </View>
      </Touchable>
    );
  });
}

const styles = StyleSheet.create({
  place: { width: 36, height: 44, alignItems: "center", justifyContent: "center" },
  ring: { borderWidth: 2, borderRadius: 15, padding: 2 },
  dot: { width: 22, height: 22, borderRadius: 11 },
});
