// The screen for choosing any text and background colour. It shows the chosen colours itself; only "Confirm" stores
// them.

import { ThemeProvider, useLocalSearchParams } from "expo-router";
import { useTheme } from "expo-router/react-navigation";
import { useEffect, useState } from "react";
import { StyleSheet, type TextStyle, View } from "react-native";
import { fontFamily } from "@/device/screen/fontFamily";
import { i18n, useT } from "@/locales/i18n";
import { registerFont } from "@/services/display/customFont";
import { toast } from "@/services/toast";
import { useManagerStore } from "@/stores/managerStore";
import { useReaderStore } from "@/stores/readerStore";
import { Button } from "../../base/Button";
import { useGoBack } from "../../base/ScreenHeader";
import { Text } from "../../base/Text";
import { useAsyncValue } from "../../base/useAsyncValue";
import { SettingsPage } from "../../settings/SettingsPage";
import type { ChooseLook } from "../pageLook";
import { addSwatch, type ColorTarget, colorRows, fetchOwnColors, toOpaqueHex } from "./ownColors";
import { SwatchRow } from "./SwatchRow";

/**
 * Previews a pair of colours by drawing the screen itself in them. Picks are laid over a snapshot
 * of the stored look: `chosen` takes the pick or else the stored colour, `shown` falls back to the
 * built-in colour of the current mode, and `look` holds the opaque result for both targets. The
 * picker and the swatch rows all report through `pick`. Nothing leaves the screen until `confirm`
 * adds the swatches, passes the look to `onChoose` and goes back.
 */
const sample =
  "Mocha Dick was the nickname given to a rogue albino male sperm whale that lived in the southeastern Pacific Ocean in the early 19th century.";
const targets = ["backgroundColor", "textColor"] as const;

export function ColorPickerScreen({ onChoose }: { onChoose: ChooseLook }) {
  const t = useT();
  const theme = useTheme();
  const goBack = useGoBack();
  const font = usePreviewFont();
  const { operation } = useLocalSearchParams();
  const skin = useManagerStore((state) => (state.isDarkMode ? "night" : "light"));
  const [target, setTarget] = useState<ColorTarget>(
    operation === "textColor" ? "textColor" : "backgroundColor",
  );
  // As an initializer, `getState` runs once and does not subscribe, so the picks rest on the look
  // from when the screen opened.
  const [stored] = useState(useReaderStore.getState);
  const [picked, setPicked] = useState<Partial<Record<ColorTarget, string>>>({});
  useEffect(fetchOwnColors, []);
  const control = useAsyncValue(loadControl, []);

  const chosen = (which: ColorTarget) => picked[which] ?? stored[which];
  // Without a stored colour, the reader uses the colours of the app's light or dark mode.
  const shown = (which: ColorTarget) =>
    chosen(which) || (colorRows[which].builtIn.find(({ key }) => key === skin)?.color ?? "");
  const look = {
    textColor: toOpaqueHex(shown("textColor")),
    backgroundColor: toOpaqueHex(shown("backgroundColor")),
  };

  const pick = (which: ColorTarget, color: string) => {
    // Choosing a swatch from the other row also switches the picker to that colour, so it
    // continues from there.
    setTarget(which);
    setPicked((before) => ({ ...before, [which]: color }));
  };
  const confirm = () => {
    // A colour that is only the fallback of the current mode does not count as chosen. Just the
    // active target is checked; the other goes along as displayed.
    if (!chosen(target)) {
      toast.error(t("Please select a color"));
      return;
    }
    for (const which of targets) addSwatch(which, look[which]);
    // A background image would cover the new background colour, so it is removed.
    const isNewPaper = target === "backgroundColor" || !!picked.backgroundColor;
    // The image survives only if the text colour is active and no background was picked. Picking a
    // background and then a text colour still removes it, because the first pick remains in
    // `picked`.
    onChoose(isNewPaper ? { ...look, backgroundImage: "" } : look);
    goBack();
  };

  // Components inside the provider read these colours from the theme, for example the border of
  // the hex field.
  const colors = { ...theme.colors, text: look.textColor, background: look.backgroundColor };
  return (
    <ThemeProvider value={{ ...theme, colors }}>
      <SettingsPage title="Pick color" action={<Button label={t("Confirm")} onPress={confirm} />}>
        <View style={styles.control}>
          {control && (
            <control.ColorControl
              color={shown(target)}
              font={font}
              onChange={(color) => pick(target, color)}
            />
          )}
        </View>
        <Text style={[styles.sample, font]}>{t(sample)}</Text>
        {targets.map((which) => (
          <SwatchRow
            key={which}
            target={which}
            current={chosen(which)}
            onChoose={(color) => pick(which, color)}
          />
        ))}
      </SettingsPage>
    </ThemeProvider>
  );
}

/** Loads the colour picker on demand, because its library is larger than all settings screens together. */
async function loadControl() {
  try {
    return await import("./ColorControl");
  } catch (error) {
    toast.error(i18n.t("Operation failed"));
    // Throwing again keeps the promise rejected; otherwise it would resolve without a module.
    throw error;
  }
}

/** The reader's font, once it has been loaded. */
function usePreviewFont(): TextStyle {
  const name = useReaderStore((state) => state.fontFamily);
  const customFonts = useManagerStore((state) => state.customFonts);
  useEffect(() => void useManagerStore.getState().fetchCustomFonts(), []);
  // A failed registration gives "", which leaves the sample in the default font. The font list is
  // a dependency so that registration is tried again when the list changes.
  const loaded = useAsyncValue(
    async () => ((await registerFont(name).catch(() => false)) ? name : ""),
    [name, customFonts],
  );
  return loaded ? { fontFamily: fontFamily(loaded) } : {};
}

const styles = StyleSheet.create({
  // Reserves the space, so that the layout does not jump when the picker appears.
  control: { minHeight: 260 },
  sample: { marginVertical: 28, fontSize: 18, textAlign: "center" },
});
