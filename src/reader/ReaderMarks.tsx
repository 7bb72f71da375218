// The status bar and the bookmark ribbon, which all readers have.

import { useIsFocused } from "expo-router";
import { StatusBar } from "expo-status-bar";
import { StyleSheet, View } from "react-native";
import { BookmarkSelectedIcon } from "@/components/base/TabIcons";
import { useAccent } from "@/components/base/themes";
import { isOn } from "@/kit/settings/setting";
import { useT } from "@/locales/i18n";
import { useManagerStore } from "@/stores/managerStore";
import { useReaderStore } from "@/stores/readerStore";
import { isDarkColor } from "./readerColors";

/**
 * The bar comes and goes with the floating buttons, because both read the same store flag. The
 * user's setting can keep it shown.
 */
export function ReaderStatusBar() {
  const isHidden = useReaderStore((state) => state.isHideFloatingButton);
  const isDarkApp = useManagerStore((state) => state.isDarkMode);
  const page = useReaderStore((state) => state.backgroundColor);
  const isAlwaysShown = isOn("isShowStatusBar");
  // Another screen may cover the book.
  const isInFront = useIsFocused();
  // The page colour decides while the book is in front and has a background colour. A covered
  // book, or one without such a colour, follows the app's dark mode. "light" below means light
  // symbols, for a dark surface.
  const isDark = isInFront && page ? isDarkColor(page) : isDarkApp;
  return <StatusBar hidden={isInFront && isHidden && !isAlwaysShown} style={isDark ? "light" : "dark"} />;
}

/**
 * The ribbon takes no touches, so a tap on it reaches the page.
 */
export function BookmarkMarker() {
  const t = useT();
  const { text } = useAccent();
  const isShown = useReaderStore((state) => state.isShowBookmark);
  return isShown ? (
    <View role="img" aria-label={t("Bookmark")} style={styles.marker}>
      <BookmarkSelectedIcon color={text} />
    </View>
  ) : null;
}

const styles = StyleSheet.create({
  marker: { position: "absolute", top: 0, end: 20, pointerEvents: "none" },
});
