// A colour picker: a field for the hex value, a panel for hue and saturation, and sliders for brightness and opacity.

import { useTheme } from "expo-router/react-navigation";
import { useEffect, useRef, useState } from "react";
import { StyleSheet, type TextStyle } from "react-native";
import ColorPicker, {
  BrightnessSlider,
  type ColorPickerRef,
  OpacitySlider,
  Panel2,
} from "reanimated-color-picker";
import { useT } from "@/locales/i18n";
import { SheetTextField } from "../../sheets/SheetTextField";
import { toOpaqueHex } from "./ownColors";

/**
 * Keeps a text field and a graphical picker in step with one colour that the parent owns. Each
 * change leaves through `onChange` and returns as `color`; `told` then shows whether the picker
 * already has it. While the user types, `typed` holds the raw text, so that unfinished input is
 * not overwritten.
 */
interface ColorControlProps {
  color: string;
  font: TextStyle;
  onChange: (color: string) => void;
}

export function ColorControl({ color, font, onChange }: ColorControlProps) {
  const t = useT();
  const { colors } = useTheme();
  const picker = useRef<ColorPickerRef>(null);
  // The picker gets a constant starting value; later colours reach it through `setColor`.
  const [first] = useState(color);
  const [typed, setTyped] = useState<string | null>(null);
  // The picker is not updated with the colour that it has just reported: for a grey, it would lose the selected hue.
  const told = useRef(color);
  useEffect(() => {
    if (color !== told.current) picker.current?.setColor(color, 0);
    told.current = color;
  }, [color]);

  const type = (text: string) => {
    setTyped(text);
    // "ff8800" and "#FF8800" both report "#FF8800". Three or eight digits stay in the field but
    // report nothing.
    const digits = /^#?([0-9a-f]{6})$/i.exec(text.trim())?.[1];
    if (digits) onChange(`#${digits.toUpperCase()}`);
  };
  return (
    <ColorPicker
      ref={picker}
      value={first}
      thumbSize={26}
      sliderThickness={26}
      boundedThumb
      onCompleteJS={({ rgba }) => {
        // This must precede `onChange`, so that the effect finds the returning colour equal and
        // leaves the picker alone.
        told.current = rgba;
        setTyped(null);
        onChange(rgba);
      }}
      style={styles.control}
    >
      <SheetTextField
        aria-label="HEX"
        autoCorrect={false}
        value={typed ?? toOpaqueHex(color)}
        onChangeText={type}
        onBlur={() => setTyped(null)}
        style={[styles.field, font, { borderColor: colors.text }]}
      />
      <Panel2 accessibilityLabel={t("Pick color")} style={styles.panel} />
      <BrightnessSlider accessibilityLabel={t("Brightness")} style={styles.slider} />
      <OpacitySlider accessibilityLabel={t("Opacity")} style={styles.slider} />
    </ColorPicker>
  );
}

const styles = StyleSheet.create({
  control: { gap: 18, marginTop: 10 },
  field: { textAlign: "center" },
  panel: { height: 100, borderRadius: 12 },
  slider: { borderRadius: 13 },
});
