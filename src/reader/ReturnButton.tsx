// The button that undoes a jump within the book. While it is there, the device's way back does the same.

import { useIsFocused } from "expo-router";
import { useTheme } from "expo-router/react-navigation";
import { useEffect } from "react";
import { StyleSheet } from "react-native";
import { Button } from "@/components/base/Button";
import { useOpenSheets } from "@/components/sheets/openSheets";
import { listenToBackButton } from "@/device/screen/backButton";
import { useT } from "@/locales/i18n";
import { useManagerStore } from "@/stores/managerStore";
import { useReaderStore } from "@/stores/readerStore";
import { closeSelection } from "./selection/notes";
import { hideControls } from "./session/controls";
import { jumpBack } from "./session/jump";

export function ReturnButton() {
  const t = useT();
  const { colors } = useTheme();
  const isEinkMode = useManagerStore((state) => state.isEinkMode);
  const isShown = useReaderStore((state) => state.isShowReturnButton && state.returnPosition !== null);
  const isFocused = useIsFocused();
  // The search stays open while it jumps, and closes first.
  const isCovered = useOpenSheets((open) => open.length > 0);
  const isNext = isShown && isFocused && !isCovered;
  useEffect(() => (isNext ? listenToBackButton(goBack) : undefined), [isNext]);
  if (!isShown) return null;
  const edge = isEinkMode ? { borderWidth: 1, borderColor: colors.text } : styles.shadow;
  return (
    <Button
      kind="icon"
      icon="corner-up-left"
      label={t("Back to where you were")}
      onPress={jumpBack}
      style={[styles.button, { backgroundColor: colors.card }, edge]}
    />
  );
}

/** What is open over the page closes first. */
function goBack(): void {
  const { isShowSelectionMenu, isHideFloatingButton } = useReaderStore.getState();
  if (isShowSelectionMenu) closeSelection();
  else if (!isHideFloatingButton) hideControls();
  else jumpBack();
}

const styles = StyleSheet.create({
  button: { position: "absolute", right: 20, bottom: 40 },
  shadow: { boxShadow: "0 1px 6px rgba(0,0,0,0.25)" },
});
