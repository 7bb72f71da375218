// Says what the user agrees to by signing in, and leads to it.

import { StyleSheet, View } from "react-native";
import { useT } from "@/locales/i18n";
import type { TextKey } from "@/locales/textKey";
import { Button } from "../base/Button";
import { Text } from "../base/Text";
import { openInApp } from "./openInApp";

/**
 * Shows the notice about the terms above the way to both documents, which open inside the app. The
 * sentence is put together from separately translated pieces, so the links can be buttons of their
 * own.
 */
export function UserTerm() {
  const t = useT();
  // Adds the query itself, so path must come without one: "/term" is opened as
  // "/term?referer=app".
  const link = (label: TextKey, path: string) => (
    <Button
      role="link"
      label={t(label)}
      color="#007AFF"
      style={styles.link}
      onPress={() => openInApp(`${path}?referer=app`)}
    />
  );
  return (
    <View style={styles.footer}>
      <Text style={styles.note}>
        {t("By clicking continue, you acknowledge that you have read and agree to the Veldo Reader's")}
      </Text>
      <View style={styles.links}>
        {link("Terms of Service", "/term")}
        <Text style={styles.note}>{t(" and ")}</Text>
        {link("Privacy Policy", "/privacy")}
      </View>
    </View>
  );
}

const styles = StyleSheet.create({
  footer: { paddingHorizontal: 20, paddingTop: 8 },
  note: { fontSize: 12, opacity: 0.6, textAlign: "center" },
  links: { flexDirection: "row", flexWrap: "wrap", alignItems: "center", justifyContent: "center" },
  link: { paddingHorizontal: 4 },
});
