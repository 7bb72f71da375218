// The buttons at the right of a tab's header.

import Feather from "@expo/vector-icons/Feather";
import { useTheme } from "expo-router/react-navigation";
import { type ComponentProps, useEffect, useRef, useState } from "react";
import { Linking, Pressable, StyleSheet, View } from "react-native";
import Animated, {
  cancelAnimation,
  Easing,
  useAnimatedStyle,
  useSharedValue,
  withRepeat,
  withTiming,
} from "react-native-reanimated";
import { buildSettings } from "@/kit/config/buildSettings";
import { useT } from "@/locales/i18n";
import { AppConfig } from "@/services/appConfig";
import { navigation } from "@/services/navigation";
import { useManagerStore } from "@/stores/managerStore";
import { type Place, PopupMenu } from "../base/PopupMenu";
import { Text } from "../base/Text";
import type { Tab } from "../base/tabConfig";
import { useAccent } from "../base/themes";
import {
  bookMenu,
  chooseBookSource,
  emptyShelfMenu,
  type MenuEntry,
  noteMenu,
  shelfMenu,
} from "./headerMenus";

export function HeaderButton({ tab }: { tab: Tab["name"] }) {
  const t = useT();
  const { colors } = useTheme();
  const search = () => navigation.push(tab === "note" ? "/note-list" : "/book-list", { mode: "search" });
  return (
    <View style={styles.row}>
      {buildSettings.cloudMode !== "production" && (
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
        <Pressable
          role="button"
          onPress={chooseBookSource}
          style={({ pressed }) => [styles.add, { backgroundColor: colors.card }, pressed && styles.pressed]}
        >
          <Feather name="plus" size={20} color={colors.text} style={styles.plus} />
          <Text isBold>{t("Add")}</Text>
        </Pressable>
      )}
    </View>
  );
}

interface RoundButtonProps extends ComponentProps<typeof Pressable> {
  label: string;
  icon: ComponentProps<typeof Feather>["name"];
}

function RoundButton({ label, icon, ...props }: RoundButtonProps) {
  const { colors } = useTheme();
  return (
    <Pressable
      {...props}
      role="button"
      aria-label={label}
      style={({ pressed }) => [styles.round, { backgroundColor: colors.card }, pressed && styles.pressed]}
    >
      <Feather name={icon} size={19} color={colors.text} />
    </Pressable>
  );
}

function MoreButton({ tab }: { tab: Exclude<Tab["name"], "setting"> }) {
  const t = useT();
  const { colors } = useTheme();
  const hasShelves = useManagerStore((state) => state.sortedShelfList.length > 0);
  const anchor = useRef<View>(null);
  const [place, setPlace] = useState<Place | null>(null);
  const menus: Record<typeof tab, readonly MenuEntry[]> = {
    index: bookMenu,
    shelf: hasShelves ? shelfMenu : emptyShelfMenu,
    note: noteMenu,
  };
  const open = () =>
    anchor.current?.measureInWindow((x, y, width, height) => setPlace({ x, y, width, height: height + 6 }));
  const entries = menus[tab].map(({ label, run }) => ({
    key: label,
    label: t(label),
    onPress: () => {
      setPlace(null);
      run();
    },
  }));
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
          anchor={place}
          entries={entries}
          colors={{ text: colors.text, background: colors.card }}
          onClose={() => setPlace(null)}
        />
      )}
    </>
  );
}

/** Asks for a sync, and turns while one runs. */
function SyncButton() {
  const t = useT();
  const isSyncing = useManagerStore((state) => state.refreshing || state.autoRefreshing);
  const turn = useSharedValue(0);
  useEffect(() => {
    if (!isSyncing) return;
    turn.value = withRepeat(withTiming(360, { duration: 1_000, easing: Easing.linear }), -1);
    return () => {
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
        onPress={() => useManagerStore.getState().setRefreshing(true)}
      />
    </Animated.View>
  );
}

function RateButton() {
  const t = useT();
  const accent = useAccent();
  return (
    <Pressable role="link" onPress={() => Linking.openURL(buildSettings.storeListingUrl)} style={styles.rate}>
      <Feather name="thumbs-up" size={17} color={accent.text} />
      <Text style={{ color: accent.text }}>{t("Rate us")}</Text>
    </Pressable>
  );
}

const styles = StyleSheet.create({
  row: { flexDirection: "row", alignItems: "center", gap: 8, marginEnd: 20, flexShrink: 1 },
  test: { color: "#FF3B30" },
  round: { width: 40, height: 40, borderRadius: 20, alignItems: "center", justifyContent: "center" },
  // Where the title needs the room, the word slips below the plus and out of sight.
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
  pressed: { opacity: 0.72 },
  rate: { flexDirection: "row", alignItems: "center", gap: 6, minHeight: 44 },
});
