// Shows the footnote whose reference was tapped.

import { useTheme } from "expo-router/react-navigation";
import { ScrollView, StyleSheet } from "react-native";
import { useStore } from "zustand";
import { Button } from "@/components/base/Button";
import { Text } from "@/components/base/Text";
import { closeSheet } from "@/components/sheets/sheetRequests";
import { htmlToPlainText } from "@/kit/text/textConversion";
import { useT } from "@/locales/i18n";
import { copyText, shareOrCopyText } from "@/services/passText";
import { useReaderStore } from "@/stores/readerStore";
import { jumpBack } from "../session/jump";
import type { ReadingSession } from "../session/readingSession";
import { ReaderSheetFrame } from "./ReaderSheetFrame";

/**
 * The session's screen state supplies the note, the reader's store tells whether there is a place
 * to return to, and the frame clears the current sheet when it is dismissed.
 */
export function FootnoteSheet({ session }: { session: ReadingSession }) {
  const t = useT();
  const color = useTheme().colors.text;
  // The footnote arrives as HTML. It is converted and trimmed once, so that the text shown, shared
  // and copied is the same.
  const text = htmlToPlainText(useStore(session.screen, (state) => state.footnote)).trim();
  // Selecting a boolean instead of the place avoids a new render when one place replaces another.
  const hasWayBack = useReaderStore((state) => state.returnPosition !== null);
  // Closes the sheet along with the jump, as it would otherwise go on covering the page that the
  // user returns to.
  const goBack = () => {
    jumpBack();
    closeSheet();
  };
  return (
    <ReaderSheetFrame
      name="footnoteSheet"
      title={t("Note")}
      isTitleHidden
      height={300}
      buttons={
        <>
          {hasWayBack && <Button label={t("Back")} color={color} onPress={goBack} />}
          <Button label={t("Share")} color={color} onPress={() => shareOrCopyText(text)} />
          <Button label={t("Copy")} color={color} onPress={() => copyText(text)} />
        </>
      }
    >
      <ScrollView tabIndex={0} contentContainerStyle={styles.box}>
        <Text selectable style={styles.text}>
          {text}
        </Text>
      </ScrollView>
    </ReaderSheetFrame>
  );
}

const styles = StyleSheet.create({
  box: { paddingHorizontal: 20, paddingVertical: 6 },
  text: { fontSize: 16 },
});
