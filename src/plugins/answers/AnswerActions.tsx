// What can be done with a finished answer, and the warning that goes with all of them.

import Feather from "@expo/vector-icons/Feather";
import { useTheme } from "expo-router/react-navigation";
import { StyleSheet, View } from "react-native";
import { Button } from "@/components/base/Button";
import { Text } from "@/components/base/Text";
import { useT } from "@/locales/i18n";
import { copyText, shareOrCopyText } from "@/services/passText";

/**
 * Copying and sharing work on the text directly; reporting is left to the caller through
 * `onReport`.
 */
export function AnswerActions({ text, onReport }: { text: string; onReport: () => void }) {
  const t = useT();
  return (
    <View style={styles.actions}>
      <Button kind="icon" icon="copy" label={t("Copy")} onPress={() => copyText(text)} />
      <Button kind="icon" icon="share-2" label={t("Share")} onPress={() => shareOrCopyText(text)} />
      <Button kind="icon" icon="flag" label={t("Report reason")} onPress={onReport} />
    </View>
  );
}

/**
 * Takes no answer, since the warning is the same for all. The icon uses the theme's text color,
 * and the row's opacity dims icon and words together.
 */
export function AnswerWarning() {
  const t = useT();
  const { colors } = useTheme();
  return (
    <View style={styles.warning}>
      <Feather name="alert-circle" size={14} color={colors.text} />
      <Text style={styles.words}>
        {t(
          "AI-generated content is for reference only. Please verify carefully as it does not constitute professional advice.",
        )}
      </Text>
    </View>
  );
}

/**
 * The negative margin shifts the row of buttons towards the side where reading starts, which is
 * the right one in right-to-left layouts. `flex: 1` keeps the long warning within the width beside
 * its icon, so that it wraps.
 */
const styles = StyleSheet.create({
  actions: { flexDirection: "row", marginStart: -12, opacity: 0.7 },
  warning: { flexDirection: "row", gap: 6, opacity: 0.6 },
  words: { flex: 1, fontSize: 12 },
});
