// The heading of a section on a settings page.

import { StyleSheet } from "react-native";
import { useT } from "@/locales/i18n";
import type { TextKey } from "@/locales/textKey";
import { Text } from "../base/Text";

/** `addition` is appended untranslated. */
export function SectionTitle({ title, addition }: { title: TextKey; addition?: string }) {
  const t = useT();
  return (
    <Text isBold role="heading" style={styles.section}>
      {addition ? `${t(title)} ${addition}` : t(title)}
    </Text>
  );
}

const styles = StyleSheet.create({ section: { fontSize: 15, marginTop: 10, marginBottom: 12 } });
