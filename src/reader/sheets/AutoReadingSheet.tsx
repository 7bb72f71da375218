// The controls of auto scrolling: its speed, and a button that ends it. They leave the page visible and usable.

import { useTheme } from "expo-router/react-navigation";
import { useState } from "react";
import { StyleSheet, View } from "react-native";
import { Button } from "@/components/base/Button";
import { Text } from "@/components/base/Text";
import { StepSlider } from "@/components/options/StepSlider";
import { ConfigService } from "@/kit/settings/configService";
import { setting } from "@/kit/settings/setting";
import { useT } from "@/locales/i18n";
import { useManagerStore } from "@/stores/managerStore";
import { WebViewUtil } from "../bridge/webViewUtil";
import { reopenReader } from "../session/controls";
import type { ReadingSession } from "../session/readingSession";

/**
 * An absolutely placed view at the bottom edge, not a modal sheet, so that the part of the page
 * above it still gets its touches. Auto scrolling is left through `reopenReader`, which needs no
 * session; only the slider uses it.
 */
export function AutoReadingSheet({ session }: { session: ReadingSession }) {
  const t = useT();
  const { colors } = useTheme();
  const isEinkMode = useManagerStore((state) => state.isEinkMode);
  // The e-ink display gets a solid border in place of the soft shadow. The bottom border is left
  // out, as the panel stands on the screen's edge.
  const edge = isEinkMode
    ? { borderWidth: 2, borderBottomWidth: 0, borderColor: colors.text }
    : styles.shadow;
  return (
    <View style={[styles.panel, { backgroundColor: colors.card }, edge]}>
      <View style={[styles.handle, { backgroundColor: colors.notification }]} />
      <Text isBold role="heading" style={styles.title}>
        {t("Auto scrolling speed")}
      </Text>
      <AutoReadSlider session={session} />
      <Button
        label={t("Exit auto scrolling")}
        color={colors.text}
        onPress={() => reopenReader()}
        style={{ backgroundColor: colors.background }}
      />
    </View>
  );
}

function AutoReadSlider({ session }: { session: ReadingSession }) {
  const t = useT();
  // The setting is a fraction and the slider counts in percent. Rounding removes the remainder of
  // the multiplication: 0.55 * 100 is 55.00000000000001 and becomes 55. The setting is read once,
  // when the slider is mounted.
  const [percent, setPercent] = useState(() => Math.round(setting("autoScrollRate") * 100));
  const commit = (value: number) => {
    setPercent(value);
    // Stored as text with two decimals, so 35 becomes "0.35" and 5 becomes "0.05". It has to be
    // written before the command below, which passes no speed along.
    ConfigService.setReaderConfig("autoScrollRate", (value / 100).toFixed(2));
    // Applies the new speed at once.
    WebViewUtil.autoScroll(session.webView, "yes");
  };
  return (
    <View style={styles.row}>
      <StepSlider
        label={t("Auto scrolling speed")}
        value={percent}
        minValue={0}
        maxValue={100}
        step={5}
        least={5}
        most={95}
        followsPress
        onCommit={commit}
      />
    </View>
  );
}

const styles = StyleSheet.create({
  panel: {
    position: "absolute",
    bottom: 0,
    alignSelf: "center",
    width: "100%",
    maxWidth: 640,
    gap: 10,
    padding: 20,
    paddingTop: 10,
    borderTopLeftRadius: 15,
    borderTopRightRadius: 15,
  },
  shadow: { boxShadow: "0 -2px 12px rgba(0,0,0,0.15)" },
  handle: { alignSelf: "center", width: 32, height: 4, borderRadius: 2 },
  title: { fontSize: 18, textAlign: "center" },
  row: { flexDirection: "row", paddingVertical: 10 },
});
