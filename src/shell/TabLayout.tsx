// The four tabs: a bar at the bottom of a phone, a rail at the left of a tablet.

import { usePathname, useRouter } from "expo-router";
import { Tabs } from "expo-router/js-tabs";
import { PlatformPressable, useTheme } from "expo-router/react-navigation";
import { useEffect, useRef } from "react";
import { StyleSheet, useWindowDimensions } from "react-native";
import { Boundary } from "@/components/base/Boundary";
import * as icons from "@/components/base/TabIcons";
import { Text } from "@/components/base/Text";
import { landingPath, type Tab, TabConfig } from "@/components/base/tabConfig";
import { HeaderButton } from "@/components/library/HeaderButton";
import { useT } from "@/locales/i18n";
import { useManagerStore } from "@/stores/managerStore";

/**
 * Keyed by the route's name, not by the title shown. The `Record` type makes a tab without icons a
 * type error.
 */
const iconPairs: Record<Tab["name"], { idle: typeof icons.HomeIcon; focused: typeof icons.HomeIcon }> = {
  index: { idle: icons.HomeIcon, focused: icons.HomeSelectedIcon },
  shelf: { idle: icons.ShelfIcon, focused: icons.ShelfSelectedIcon },
  note: { idle: icons.BookmarkIcon, focused: icons.BookmarkSelectedIcon },
  setting: { idle: icons.SettingIcon, focused: icons.SettingSelectedIcon },
};

/**
 * Derives the layout from the window's size and the tabs from the user's order, on each render.
 * Turning the device or changing the order therefore takes effect at once.
 */
export function TabLayout() {
  const t = useT();
  const { colors } = useTheme();
  const { width, height } = useWindowDimensions();
  const order = useManagerStore((state) => state.sortedTabList);
  const unread = useManagerStore((state) => state.unreadNotificationCount);
  const isDark = useManagerStore((state) => state.isDarkMode);
  useLandingTab(order);

  // The shorter side decides, so a phone of 900 by 400 stays a phone when turned. A window of 800
  // by 1280 gets the narrow rail with labels below the icons, and one of 1280 by 800 the wide rail
  // with labels beside them.
  const isTablet = Math.min(width, height) >= 600;
  const isWide = isTablet && width > height;
  // Larger labels would not fit.
  const [labelSize, largestLabel] = isTablet ? [14, 16] : [12, 13];
  // An empty order stands for the default one. `sort` works in place, so it gets a copy and the
  // shared `TabConfig` keeps its order.
  const tabs =
    order.length === 0 ? TabConfig : [...TabConfig].sort((a, b) => place(order, a) - place(order, b));

  return (
    <Tabs
      screenLayout={({ children }) => <Boundary>{children}</Boundary>}
      screenOptions={{
        tabBarPosition: isTablet ? "left" : "bottom",
        tabBarVariant: isTablet ? "material" : "uikit",
        tabBarLabelPosition: isWide ? "beside-icon" : "below-icon",
        tabBarStyle: [
          { backgroundColor: colors.card, borderColor: colors.border },
          styles.bar,
          isTablet ? { minWidth: isWide ? 170 : 70 } : { height: 70 },
        ],
        tabBarItemStyle: styles.item,
        tabBarInactiveTintColor: colors.notification,
        tabBarActiveBackgroundColor: isWide ? selectedBackground(isDark) : "transparent",
        tabBarBadgeStyle: styles.badge,
        headerTitleAlign: "left",
        headerTitleContainerStyle: styles.titlePlace,
        // `children` is the tab's title, already translated by the options below.
        headerTitle: ({ children }) => (
          <Text isBold role="heading" style={styles.title}>
            {children}
          </Text>
        ),
        headerStyle: { backgroundColor: colors.background },
        headerShadowVisible: false,
        headerStatusBarHeight: 0,
      }}
    >
      {tabs.map((tab) => {
        const Icon = iconPairs[tab.name];
        // A tab that the user's order leaves out is hidden, but with an empty order none is. Expo
        // Router does not accept `href` together with `tabBarButton`, so the options below set one
        // or the other.
        const isHidden = order.length > 0 && !order.includes(tab.title);
        return (
          <Tabs.Screen
            key={tab.name}
            name={tab.name}
            options={{
              title: t(tab.title),
              headerRight: () => <HeaderButton tab={tab.name} />,
              tabBarLabel: ({ color }) => (
                <Text
                  numberOfLines={1}
                  maxFontSize={largestLabel}
                  style={[{ color, fontSize: labelSize }, isWide && styles.labelBeside]}
                >
                  {t(tab.title)}
                </Text>
              ),
              // The navigator passes the colour for the tab's state, while the shape of the icon
              // is chosen here.
              tabBarIcon: ({ focused, color }) =>
                focused ? (
                  <Icon.focused color={color} width={25} height={20} />
                ) : (
                  <Icon.idle color={color} width={25} height={20} />
                ),
              tabBarBadge: tab.name === "setting" && unread > 0 ? unread : undefined,
              // A hidden tab keeps its route but has no button.
              ...(isHidden
                ? { href: null }
                : { tabBarButton: (props) => <PlatformPressable {...props} pressColor="transparent" /> }),
            }}
          />
        );
      })}
    </Tabs>
  );
}

/**
 * Compares the untranslated title, so the order holds in every language. A missing title gives -1
 * and sorts to the front, which does not show because such a tab is hidden.
 */
const place = (order: readonly string[], tab: Tab) => order.indexOf(tab.title);

/**
 * Nearly transparent, so the bar's own colour shows through. It is used only on the wide rail.
 */
const selectedBackground = (isDark: boolean) => (isDark ? "rgba(255,255,255,0.07)" : "rgba(75,75,75,0.07)");

/** Opens the first tab of the user's order at the start, and again when the order changes. */
function useLandingTab(order: readonly string[]): void {
  const router = useRouter();
  const path = usePathname();
  const isFirst = useRef(true);
  // A ref takes its initial value at the first render only, so this remembers the path at the
  // start, however far the user goes later.
  const isElsewhere = useRef(path !== "/");
  // The path is not a dependency, so moving around does not trigger this. Started at "/" with
  // "/shelf" as the landing path, the app goes to "/shelf". Started at "/reader", it stays there,
  // but a later change of the order does lead to the landing tab.
  useEffect(() => {
    // Not if the app was opened at another address.
    const stays = isFirst.current && isElsewhere.current;
    // Cleared before the early return. Otherwise an app opened at another address would ignore
    // later changes of the order as well.
    isFirst.current = false;
    const landing = landingPath(order);
    if (stays || landing === "/") return;
    // The clean-up cancels a waiting timer, so of several quick changes only the last one
    // navigates, and none does after unmounting.
    const timer = setTimeout(() => {
      // Screens on top of the tabs are closed first, as `replace` alone would exchange only the
      // current one. The check avoids a dismissal when there is nothing to close.
      if (router.canDismiss()) router.dismissAll();
      router.replace(landing);
    }, 100);
    return () => clearTimeout(timer);
  }, [order, router]);
}

/**
 * `elevation` is the shadow on Android and `shadowOpacity` the one on iOS, so the bar is flat on
 * both.
 */
const styles = StyleSheet.create({
  bar: { elevation: 0, shadowOpacity: 0 },
  // Otherwise the focus ring would be cut off.
  item: { overflow: "visible" },
  badge: { backgroundColor: "#FF3B30", fontSize: 10 },
  title: { fontSize: 18 },
  titlePlace: { marginHorizontal: 0, paddingStart: 16, paddingEnd: 8 },
  labelBeside: { marginStart: 10 },
});
