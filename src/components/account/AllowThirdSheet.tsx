// Opens in place of an AI feature while those are switched off: says where texts go, and lets the user agree.

import { BottomSheetScrollView } from "@gorhom/bottom-sheet";
import { StyleSheet } from "react-native";
import { ConfigService } from "@/kit/settings/configService";
import { useT } from "@/locales/i18n";
import { useReaderStore } from "@/stores/readerStore";
import { Button } from "../base/Button";
import { Illustration } from "../base/Illustration";
import { Text } from "../base/Text";
import { AppSheet } from "../sheets/AppSheet";
import { SheetButtons } from "../sheets/SheetButtons";
import { useNamedSheet } from "../sheets/sheetRequests";
import { openInApp } from "./openInApp";

/**
 * Asks for consent to sending texts out, and records the answer. Agreeing changes the reader
 * setting isDisableAI, while cancelling only hides the floating button through the reader store.
 * Dismissing the sheet does neither: it just closes, and the setting stays as it was.
 */
export function AllowThirdSheet() {
  const t = useT();
  const { isShown, close } = useNamedSheet("allowThirdSheet");
  if (!isShown) return null;

  // Sets the flag in the reader store before closing. The consent setting is not touched, so a
  // refusal is not stored as an answer there.
  const cancel = () => {
    useReaderStore.setState({ isHideFloatingButton: true });
    close();
  };
  // Reading the policy goes through cancel, so it counts as not having agreed. The sheet is closed
  // before the page opens.
  const readPolicy = () => {
    cancel();
    openInApp("/privacy?referer=app");
  };
  // The setting is worded as a negative, so "no" is the value that permits the AI features.
  const agree = () => {
    ConfigService.setReaderConfig("isDisableAI", "no");
    close();
  };
  return (
    <AppSheet title={t("Data Transmission Disclosure")} height={480} onDismiss={close}>
      <BottomSheetScrollView contentContainerStyle={styles.content}>
        <Illustration icon="upload-cloud" />
        <Text style={styles.text}>
          {t(
            "For AI translation, the dictionary, answers, AI voices and text recognition, the app sends the text or page in question to your account server. The server may pass it on to an outside service that its operator has chosen. The Privacy Policy says more. By tapping Agree, you consent to this.",
          )}
        </Text>
      </BottomSheetScrollView>
      <SheetButtons aside={<Button label={t("Privacy Policy")} onPress={readPolicy} />}>
        <Button label={t("Cancel")} onPress={cancel} />
        <Button kind="primary" label={t("Agree")} onPress={agree} />
      </SheetButtons>
    </AppSheet>
  );
}

const styles = StyleSheet.create({
  content: { padding: 20, gap: 16 },
  text: { fontSize: 15 },
});
