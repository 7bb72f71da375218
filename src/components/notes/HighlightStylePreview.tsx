// A small sample of a highlight style.

import { type ColorValue, StyleSheet, Text, View } from "react-native";
import Svg, { Path } from "react-native-svg";
import { type HighlightValue, safeColor } from "@/kit/text/highlightUtil";

/**
 * Draws the letters "Aa" in a small circle, marked the way the style marks text. Underline,
 * strikethrough and wavy leave the circle clear and add a line; other styles fill it with the
 * colour. The sample is hidden from screen readers, so the controls around it must carry the
 * accessible names.
 */
export function HighlightStylePreview({
  styleType,
  color,
  textColor,
}: HighlightValue & { textColor: ColorValue }) {
  const paint = safeColor(color);
  // A style that is missing here is drawn as a fill. A new line style needs an entry in this list
  // as well as its own drawing below.
  const isLine = ["underline", "strikethrough", "wavy"].includes(styleType);
  return (
    <View aria-hidden style={[styles.sample, !isLine && { backgroundColor: paint }]}>
      <Text
        allowFontScaling={false}
        style={[styles.letters, { color: styleType === "background" ? "#000" : textColor }]}
      >
        Aa
      </Text>
      {styleType === "underline" && <View style={[styles.line, { bottom: 3, backgroundColor: paint }]} />}
      {styleType === "strikethrough" && <View style={[styles.line, { top: 13, backgroundColor: paint }]} />}
      {styleType === "wavy" && (
        <Svg width={20} height={8} style={styles.wave}>
          <Path d="M0 4 Q5 0 10 4 Q15 8 20 4" stroke={paint} strokeWidth={2} fill="none" />
        </Svg>
      )}
    </View>
  );
}

/**
 * The line positions depend on the circle's height of 28: the strikethrough starts at 13 and is 2
 * high, so its middle is at 14.
 */
const styles = StyleSheet.create({
  sample: { width: 28, height: 28, borderRadius: 14, alignItems: "center", justifyContent: "center" },
  letters: { fontSize: 12, fontWeight: "600" },
  line: { position: "absolute", left: 5, right: 5, height: 2 },
  wave: { position: "absolute", left: 3, bottom: 1 },
});
