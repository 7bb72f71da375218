// The placeholder for an empty list.

import { useTheme } from "expo-router/react-navigation";
import { StyleSheet, useWindowDimensions, View } from "react-native";
import { useT } from "@/locales/i18n";
import type { TextKey } from "@/locales/textKey";
import { useReaderStore } from "@/stores/readerStore";
import { Button, type IconName } from "./Button";
import { EmptyPicture } from "./EmptyPicture";
import { Text } from "./Text";

/** A button that leads to a way to fill the list. */
export interface Offer {
  icon: IconName;
  /**
   * Also the button's React key, so the offers of one placeholder need different labels.
   */
  label: TextKey;
  onPress: () => void;
}

interface EmptyGeneralPageProps {
  title: TextKey;
  /** What stands in the title's place, translated. */
  reason?: string;
  offers?: readonly Offer[];
  /**
   * Replaces the computed minimum height. Even 0 counts as given, because only a missing value is
   * computed.
   */
  height?: number;
  /** The placeholder is in a sheet of the reader and takes the reader's text colour. */
  isReaderSheet?: boolean;
}

export function EmptyGeneralPage({ title, reason, offers, height, isReaderSheet }: EmptyGeneralPageProps) {
  const t = useT();
  const { colors } = useTheme();
  const window = useWindowDimensions();
  const pageColor = useReaderStore((state) => state.textColor);
  // The reader's colour is used only in a reader sheet and only if the store has one; otherwise
  // the theme's text colour applies. Picture and text share the result.
  const color = (isReaderSheet && pageColor) || colors.text;
  // With offers the height follows the window: 800 high gives 800 - 288 = 512. Without them it is
  // a fixed 540. An empty array still counts as offers, since arrays are truthy. As a minimum, it
  // lets long texts make the page taller.
  const minHeight = height ?? (offers ? window.height - 288 : 540);
  return (
    <View style={[styles.page, { minHeight }]}>
      <EmptyPicture color={color} />
      <Text style={[styles.title, { color }]}>{reason || t(title)}</Text>
      {offers && (
        <View style={styles.buttons}>
          {offers.map(({ label, ...offer }) => (
            <Button
              key={label}
              {...offer}
              label={t(label)}
              style={[styles.button, { backgroundColor: colors.card }]}
            />
          ))}
        </View>
      )}
    </View>
  );
}

const styles = StyleSheet.create({
  page: { alignItems: "center", justifyContent: "center", gap: 16, padding: 20 },
  title: { maxWidth: "80%", fontSize: 16, textAlign: "center" },
  buttons: { flexDirection: "row", justifyContent: "center", gap: 20, width: "100%", maxWidth: 480 },
  button: { width: "45%", minHeight: 80, paddingVertical: 12, flexDirection: "column", borderRadius: 12 },
});
