// The buttons at the end of a tab's header.

import Feather from "@expo/vector-icons/Feather";
import { useIsFocused } from "expo-router";
import { useTheme } from "expo-router/react-navigation";
import { useEffect } from "react";
import { Linking, StyleSheet, View } from "react-native";
import Animated, {
  cancelAnimation,
  Easing,
  useAnimatedStyle,
  useSharedValue,
  withRepeat,
  withTiming,
} from "react-native-reanimated";
import { outOfReach } from "@/device/screen/outOfReach";
import { buildSettings } from "@/kit/config/buildSettings";
import { CloudMode } from "@/kit/config/cloudConfig";
import { useT } from "@/locales/i18n";
import { AppConfig } from "@/services/appConfig";
import { navigation } from "@/services/navigation";
import { useManagerStore } from "@/stores/managerStore";
import { startSync } from "@/stores/requestSync";
import { Button, type ButtonProps } from "../base/Button";
import { PopupMenu, usePopup } from "../base/PopupMenu";
import { Text } from "../base/Text";
import { Touchable } from "../base/Touchable";
import type { Tab } from "../base/tabConfig";
import {
  bookMenu,
  chooseBookSource,
  emptyShelfMenu,
  type MenuEntry,
  noteMenu,
  shelfMenu,
} from "./headerMenus";

/**
 * The settings tab has at most the rating button, and that only in the "play-store" channel. The
 * other tabs share the menu, search and sync buttons, and the home tab, "index", adds the button
 * for new books.
 */
export function HeaderButton({ tab }: { tab: Tab["name"] }) {
  const t = useT();
  const { colors } = useTheme();
  // The headers of inactive tabs stay mounted.
  const isFocused = useIsFocused();
  // The home and shelf tabs both lead to the search of the whole library. `BookListScreen`
  // recognises the mode "search" and focuses its input at once.
  const search = () => navigation.push(tab === "note" ? "/note-list" : "/book-list", { mode: "search" });
  return (
    <View style={[styles.row, !isFocused && outOfReach]}>
      {CloudMode !== "production" && (
        <Text isBold style={styles.test}>
          TEST
        </Text>
      )}
      {tab === "setting" ? (
        AppConfig.distributionChannel === "play-store" && <RateButton />
      ) : (
        <>
          <MoreButton tab={tab} />
          <RoundButton label={t("Search")} icon="search" onPress={search} />
          <SyncButton />
        </>
      )}
      {tab === "index" && (
        <Touchable onPress={chooseBookSource} style={[styles.add, { backgroundColor: colors.card }]}>
          <Feather name="plus" size={20} color={colors.text} style={styles.plus} />
          <Text isBold>{t("Add")}</Text>
        </Touchable>
      )}
    </View>
  );
}

/**
 * `kind` and `style` come after the spread, so a caller's own values for them would have no
 * effect.
 */
function RoundButton(props: ButtonProps) {
  const { colors } = useTheme();
  return <Button {...props} kind="icon" style={[styles.round, { backgroundColor: colors.card }]} />;
}

/**
 * "setting" is excluded from the type, so `menus` must have an entry for every tab that can show
 * this button.
 */
function MoreButton({ tab }: { tab: Exclude<Tab["name"], "setting"> }) {
  const t = useT();
  // The selector returns a boolean, so this value changes only when the first shelf appears or the
  // last one goes, not with each change to the list.
  const hasShelves = useManagerStore((state) => state.sortedShelfList.length > 0);
  // `place` is null while the menu is closed. It decides both whether the menu is drawn and what
  // `aria-expanded` reports.
  const { anchor, place, open, close } = usePopup();
  const menus: Record<typeof tab, readonly MenuEntry[]> = {
    index: bookMenu,
    shelf: hasShelves ? shelfMenu : emptyShelfMenu,
    note: noteMenu,
  };
  return (
    <>
      <RoundButton
        ref={anchor}
        label={t("More")}
        icon="more-vertical"
        aria-expanded={place !== null}
        onPress={open}
      />
      {place && (
        <PopupMenu
          title={t("More")}
          anchor={{ ...place, height: place.height + 6 }}
          entries={menus[tab].map(({ label, run }) => ({ key: label, label: t(label), onPress: run }))}
          onClose={close}
        />
      )}
    </>
  );
}

/** Starts a sync, and rotates while one is running. */
function SyncButton() {
  const t = useT();
  // Either flag is enough to turn the icon and to mark the button as busy.
  const isSyncing = useManagerStore((state) => state.refreshing || state.autoRefreshing);
  const turn = useSharedValue(0);
  // Runs when a sync starts or ends. The early return leaves the icon still, and the cleanup stops
  // the turning when the sync ends or the button is unmounted.
  useEffect(() => {
    if (!isSyncing) return;
    // -1 repeats without end. Linear easing keeps the speed constant, and 360 degrees look the
    // same as 0, so no seam is visible between two rounds.
    turn.value = withRepeat(withTiming(360, { duration: 1_000, easing: Easing.linear }), -1);
    return () => {
      // The animation repeats from the value it started at, so the angle has to go back to 0 after
      // the stop. If it stayed at 90, the next sync would turn from 90 to 360 and jump back each
      // second, and the idle icon would stand askew.
      cancelAnimation(turn);
      turn.value = 0;
    };
  }, [isSyncing, turn]);
  const movement = useAnimatedStyle(() => ({ transform: [{ rotate: `${turn.value}deg` }] }));
  return (
    <Animated.View style={movement}>
      <RoundButton
        label={t("Sync data to the cloud")}
        icon="refresh-cw"
        aria-busy={isSyncing}
        onPress={() => startSync()}
      />
    </Animated.View>
  );
}

function RateButton() {
  const t = useT();
  return (
    <Button
      role="link"
      label={t("Rate us")}
      icon="thumbs-up"
      onPress={() => Linking.openURL(buildSettings.storeListingUrl)}
    />
  );
}

/**
 * `plus` is as high as `add`, so the icon fills the first line, and a wrapped label starts below
 * the 40 units that stay visible.
 */
const styles = StyleSheet.create({
  row: { flexDirection: "row", alignItems: "center", gap: 8, marginEnd: 20, flexShrink: 1 },
  test: { color: "#FF3B30" },
  round: { minWidth: 40, minHeight: 40 },
  // If the title needs the space, the label wraps and is cut off, so that only the plus icon remains.
  add: {
    flexDirection: "row",
    flexShrink: 1,
    flexWrap: "wrap",
    overflow: "hidden",
    alignItems: "center",
    justifyContent: "center",
    gap: 4,
    minWidth: 80,
    height: 40,
    paddingHorizontal: 12,
    borderRadius: 20,
  },
  plus: { height: 40, lineHeight: 40 },
});
