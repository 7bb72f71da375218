// The foot of a sheet whose result can be passed on.

import { StyleSheet } from "react-native";
import { Button } from "@/components/base/Button";
import { Text } from "@/components/base/Text";
import { SheetButtons } from "@/components/sheets/SheetButtons";
import { useT } from "@/locales/i18n";
import { copyText, shareOrCopyText } from "@/services/passText";

/**
 * Offers a result for sharing and copying, beside a note on its origin. Both buttons act on the
 * text as last rendered, so while an answer is still arriving they pass on the part received so
 * far, and they stay disabled while it is empty.
 */
export function LookupFooter({ text }: { text: string }) {
  const t = useT();
  return (
    <SheetButtons aside={<Text style={styles.origin}>{t("Generated with AI")}</Text>}>
      <Button label={t("Share")} disabled={!text} onPress={() => shareOrCopyText(text)} />
      <Button label={t("Copy")} disabled={!text} onPress={() => copyText(text)} />
    </SheetButtons>
  );
}

const styles = StyleSheet.create({ origin: { fontSize: 13, opacity: 0.6, marginVertical: "auto" } });
