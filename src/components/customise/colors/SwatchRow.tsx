// Swatches for the text or background colour: first the built-in colours, then the user's. A long press deletes one of
// the latter.

import { useTheme } from "expo-router/react-navigation";
import { ScrollView, StyleSheet, View } from "react-native";
import { secondaryPress } from "@/device/screen/secondaryPress";
import { useT } from "@/locales/i18n";
import { useReaderStore } from "@/stores/readerStore";
import { Touchable } from "../../base/Touchable";
import { SectionTitle } from "../../settings/SectionTitle";
import { type ColorTarget, colorRows, removeColor, toOpaqueHex } from "./ownColors";

/**
 * Renders one horizontal row of swatches for a target. The colours are the `builtIn` entries of
 * `colorRows[target]` followed by the reader store's list for that target. A press hands the
 * colour to `onChoose`; the choice itself is held by the caller, which passes it back as
 * `current`. Deleting goes through `removeColor`, which asks first, then changes the config and
 * refetches the store's lists, so the row renders again from the new list.
 */
interface SwatchRowProps {
  target: ColorTarget;
  current: string;
  onChoose: (color: string) => void;
}

export function SwatchRow({ target, current, onChoose }: SwatchRowProps) {
  const t = useT();
  const { colors } = useTheme();
  const { title, builtIn } = colorRows[target];
  // The key is built from the target: "textColor" reads `textColorList`, the name that
  // ownColors.ts also uses in the config.
  const own = useReaderStore((state) => state[`${target}List`]);
  return (
    <>
      <SectionTitle title={title} />
      <ScrollView horizontal contentContainerStyle={styles.row}>
        {[...builtIn.map(({ color }) => color), ...own].map((color) => {
          // For a colour that is not in the user's list, `includes` gives false and no question is
          // asked.
          const remove = () => own.includes(color) && removeColor(target, color);
          return (
            <Touchable
              key={color}
              aria-label={`${t(title)}: ${toOpaqueHex(color)}`}
              aria-current={color === current}
              onPress={() => onChoose(color)}
              onLongPress={remove}
              {...secondaryPress(remove)}
              style={[styles.ring, { borderColor: color === current ? colors.text : "transparent" }]}
            >
              <View style={[styles.swatch, { backgroundColor: color }]} />
            </Touchable>
          );
        })}
      </ScrollView>
    </>
  );
}

const styles = StyleSheet.create({
  row: { gap: 4, paddingBottom: 8 },
  ring: { padding: 2, borderWidth: 2, borderRadius: 14 },
  // The border keeps a swatch visible if it has the screen's background colour.
  swatch: { width: 60, height: 40, borderRadius: 10, borderWidth: 1, borderColor: "rgba(128,128,128,0.5)" },
});
