// Shows alerts one at a time, oldest first, above any open sheet.

import { BottomSheetScrollView } from "@gorhom/bottom-sheet";
import { StyleSheet } from "react-native";
import { useT } from "@/locales/i18n";
import { useAlerts } from "@/services/alert";
import { Button } from "../base/Button";
import { Text } from "../base/Text";
import { AppSheet } from "./AppSheet";
import { SheetButtons } from "./SheetButtons";

export function AlertSheet() {
  const t = useT();
  const alert = useAlerts((alerts) => alerts[0]);
  // Once no alert is left, the sheet is unmounted, and AppSheet closes itself on unmounting.
  if (!alert) return null;
  // AppSheet opens when it is mounted, so the key gives an alert with another message a sheet of
  // its own. The button and every other way of closing end in the same dismiss of the alert.
  return (
    <AppSheet key={alert.message} title={alert.title} height={230} onDismiss={alert.dismiss}>
      <BottomSheetScrollView>
        <Text role="alert" style={styles.message}>
          {alert.message}
        </Text>
      </BottomSheetScrollView>
      <SheetButtons>
        <Button label={t("Cancel")} onPress={alert.dismiss} />
      </SheetButtons>
    </AppSheet>
  );
}

const styles = StyleSheet.create({ message: { fontSize: 15, paddingHorizontal: 20 } });
