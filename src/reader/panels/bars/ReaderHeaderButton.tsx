// The header bar of the readers: back, a status message, options, search, sync and the reading modes.

import Feather from "@expo/vector-icons/Feather";
import { useLocalSearchParams } from "expo-router";
import { useTheme } from "expo-router/react-navigation";
import { StyleSheet } from "react-native";
import Animated, { type CSSAnimationProperties } from "react-native-reanimated";
import { Button } from "@/components/base/Button";
import { PopupMenu, usePopup } from "@/components/base/PopupMenu";
import { Text } from "@/components/base/Text";
import { i18n, useT } from "@/locales/i18n";
import { useLanguage } from "@/locales/useLanguage";
import type { CurrentReader } from "@/services/library/currentReader";
import { hasDataSource } from "@/services/library/libraryFolders";
import { toast } from "@/services/toast";
import { useManagerStore } from "@/stores/managerStore";
import { useReaderStore } from "@/stores/readerStore";
import { startSync } from "@/stores/requestSync";
import { openOverReader, openSearch } from "../../session/controls";
import { leaveReader } from "../../session/leaveReader";
import { useSlideIn } from "./actionBar";
import { readingModeItems } from "./readingModeMenu";

/**
 * Draws the header bar and decides by route which buttons it has: search only for "/reader", and
 * reading modes for all but comics. Sync and the mode menu have components of their own, which
 * follow the manager store without rendering the whole bar. A press on sync only starts the work,
 * and the icon turns by the store's flags. The menu's entries and their actions come from
 * readingModeItems.
 */
export function ReaderHeaderButton({ route }: { route: CurrentReader["route"] }) {
  const t = useT();
  const { colors } = useTheme();
  const { isFromRight } = useLanguage();
  const isEinkMode = useManagerStore((state) => state.isEinkMode);
  // A text key, translated when shown. While it is empty the options button has its label. In the
  // paged readers recordPage empties it each time a page is recorded.
  const title = useReaderStore((state) => state.readerHeaderTitle);
  // The negative distance lets this bar come from above, where the action bar comes from below.
  const entrance = useSlideIn(-100);
  const edge = isEinkMode ? { borderBottomWidth: 1, borderColor: colors.text } : styles.shadow;
  return (
    <Animated.View style={[styles.bar, { backgroundColor: colors.card }, edge, entrance]}>
      <Button
        kind="icon"
        icon={isFromRight ? "arrow-right" : "arrow-left"}
        label={t("Back")}
        onPress={leaveReader}
      />
      <Text role="status" numberOfLines={2} style={styles.title}>
        {title && t(title)}
      </Text>
      <Button
        // The button's label makes room for a status message.
        kind={title ? "icon" : "plain"}
        icon="sliders"
        label={t("Options")}
        color={colors.text}
        onPress={() => openOverReader("/setting/reading-option", { operation: "fromReader" })}
        style={styles.options}
      />
      {route === "/reader" && <Button kind="icon" icon="search" label={t("Search")} onPress={openSearch} />}
      <Button kind="icon" icon={<SyncIcon />} label={t("Sync")} onPress={syncNow} />
      {route !== "/comic-reader" && <ReadingModeMenu route={route} />}
    </Animated.View>
  );
}

function syncNow(): void {
  // Without a data source there is nothing to sync with, so the user gets a hint and no sync
  // starts.
  if (!hasDataSource()) {
    toast.plain(i18n.t("Please add data source in the setting"));
    return;
  }
  console.info("Running sync task...");
  startSync();
}

/**
 * Only the end is given, so each round starts from the icon's resting angle. A full turn ends
 * where it began, and with linear timing the repeat shows no jump.
 */
const turning: CSSAnimationProperties = {
  animationName: { to: { transform: [{ rotate: "360deg" }] } },
  animationDuration: 1_000,
  animationIterationCount: "infinite",
  animationTimingFunction: "linear",
};

function SyncIcon() {
  const { colors } = useTheme();
  // Joins three fields into one boolean, so the icon renders again only when the answer changes. A
  // sync by hand or an automatic one turns it, but never in e-ink mode, where constant redrawing
  // suits the display badly.
  const isTurning = useManagerStore(
    (state) => (state.refreshing || state.autoRefreshing) && !state.isEinkMode,
  );
  return (
    <Animated.View style={isTurning && turning}>
      <Feather name="refresh-cw" size={19} color={colors.text} />
    </Animated.View>
  );
}

function ReadingModeMenu({ route }: { route: CurrentReader["route"] }) {
  const t = useT();
  // Auto scrolling is known only from this route parameter, not from a setting. Its menu entry
  // passes the same value to reopenReader to switch it on.
  const { operation } = useLocalSearchParams<{ operation?: string }>();
  const book = useManagerStore((state) => state.currentBook);
  // `place` is set while the menu is open and serves as its anchor position, so it also decides
  // whether the menu is drawn.
  const { anchor, place, open, close } = usePopup();
  // Built on each render, so the ticks show the lists and settings as they are at that time.
  const items = readingModeItems({ book, route, isAutoReading: operation === "enableAutoReading" });
  return (
    <>
      <Button
        ref={anchor}
        kind="icon"
        icon="more-vertical"
        label={t("More")}
        aria-expanded={!!place}
        onPress={open}
      />
      {place && (
        <PopupMenu
          title={t("More")}
          anchor={place}
          entries={items.map(({ title, isTicked, press }) => ({
            key: title,
            label: t(title),
            isCurrent: isTicked,
            onPress: press,
          }))}
          onClose={close}
        />
      )}
    </>
  );
}

/**
 * The bar has a minimum height and no fixed one, so that a message of two lines can make it
 * taller. The title takes the free width and pushes the buttons after it to the end.
 */
const styles = StyleSheet.create({
  bar: {
    position: "absolute",
    left: 0,
    right: 0,
    top: 0,
    minHeight: 55,
    flexDirection: "row",
    alignItems: "center",
    paddingHorizontal: 6,
  },
  shadow: { boxShadow: "0 2px 6px rgba(23,23,23,0.1)" },
  title: { flex: 1, fontSize: 14 },
  options: { paddingHorizontal: 10, flexShrink: 1 },
});
