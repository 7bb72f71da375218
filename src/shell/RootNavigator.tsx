// What is mounted on every screen: the navigation stack, the app-wide sheets and the toasts.

import { BottomSheetModalProvider } from "@gorhom/bottom-sheet";
import { Stack, usePathname } from "expo-router";
import { StatusBar } from "expo-status-bar";
import { useEffect } from "react";
import { StyleSheet, View } from "react-native";
import { GestureHandlerRootView } from "react-native-gesture-handler";
import { useSafeAreaInsets } from "react-native-safe-area-context";
import { Boundary } from "@/components/base/Boundary";
import { useLoginVisit } from "@/components/sheets/loginVisit";
import { SyncTask } from "@/components/sync/SyncTask";
import { HiddenPages } from "@/device/pages/hiddenPages";
import { listenToFind } from "@/device/screen/windowKeys";
import { isOn } from "@/kit/settings/setting";
import { usePreloadedReader } from "@/reader/session/usePreloadedReader";
import { navigation } from "@/services/navigation";
import { useManagerStore } from "@/stores/managerStore";
import { ReaderBackground, useScreenBackground } from "./ReaderBackground";
import { SheetHost } from "./SheetHost";
import { notePress, ToastHost } from "./ToastHost";
import { useAppState } from "./useAppState";
import { useSignedInTasks } from "./useSignedInTasks";
import { useStartTasks } from "./useStartTasks";
import { useSyncSchedule } from "./useSyncSchedule";

/**
 * Shared by the three reader routes. It lets iOS hide the home indicator while a book is open.
 */
const reader = { autoHideHomeIndicator: true };

/**
 * The hooks below run here because this component stays mounted while the routes change. `Root`
 * renders it only after the settings are loaded. `HostGate` can unmount it, and the hooks then
 * start anew with the next mount.
 */
export function RootNavigator() {
  useStartTasks();
  useSyncSchedule();
  useSignedInTasks();
  useAppState();
  usePreloadedReader();
  useLoginVisit();
  const path = usePathname();
  // The find key searches notes on the note tab and books on any other screen, so "/shelf" leads
  // to "/book-list".
  const search = path === "/note" ? "/note-list" : "/book-list";
  // What `listenToFind` returns is the effect's clean-up. The effect depends on the target and not
  // on the path, so a change between two screens with the same target keeps the listener.
  useEffect(() => listenToFind(() => navigation.push(search, { mode: "search" })), [search]);

  // The insets become margins of the view around the stack only. The background and the sheets lie
  // outside that view and reach the edges.
  const { top, ...edges } = useSafeAreaInsets();
  // This is "transparent" in the reader when the user has a picture. It has to be set on the outer
  // view and on the stack's `contentStyle` alike, or the picture behind them would be covered.
  const background = useScreenBackground();
  const isDark = useManagerStore((state) => state.isDarkMode);
  const isEink = useManagerStore((state) => state.isEinkMode);
  const insets = {
    marginTop: top,
    marginLeft: edges.left,
    marginRight: edges.right,
    marginBottom: edges.bottom,
  };

  // React Native asks the capture handler at the start of a touch, before the views inside. If
  // `notePress` answered true, this view would take the touch away from them. The order of the
  // children is the order of the layers: background first, toasts last.
  return (
    <View onStartShouldSetResponderCapture={notePress} style={[styles.fill, { backgroundColor: background }]}>
      <StatusBar style={isDark ? "light" : "dark"} />
      <ReaderBackground />
      <GestureHandlerRootView style={styles.fill}>
        <BottomSheetModalProvider>
          <View style={[styles.fill, insets]}>
            <SyncTask />
            <Stack
              screenLayout={({ children }) => <Boundary isScreen>{children}</Boundary>}
              screenOptions={{
                headerShown: false,
                animation: isEink ? "none" : "fade_from_bottom",
                contentStyle: { backgroundColor: background },
              }}
            >
              <Stack.Screen name="(tabs)" />
              <Stack.Screen name="reader" options={reader} />
              <Stack.Screen name="pdf-reader" options={reader} />
              <Stack.Screen name="comic-reader" options={reader} />
            </Stack>
            <HiddenPages />
          </View>
          {/* Sheets reach the window's edge and keep their own distance from the system's bars. */}
          <SheetHost />
        </BottomSheetModalProvider>
      </GestureHandlerRootView>
      <Toasts />
    </View>
  );
}

/** During a sync, hides toasts over an open book, or everywhere if the user has chosen so. */
function Toasts() {
  // A component of its own, so the start and end of a sync render only the toasts again and not
  // the whole navigator.
  const path = usePathname();
  const isSyncing = useManagerStore((state) => state.refreshing);
  // The setting is looked up while rendering and without a subscription, so a change of it counts
  // from the next render on. The PDF and comic readers have other paths, and there the setting
  // decides.
  const isQuiet = path === "/reader" || isOn("hideSyncProgress");
  // Null unmounts `ToastHost` until the sync ends or the path allows toasts again.
  return isSyncing && isQuiet ? null : <ToastHost path={path} />;
}

/**
 * Each nested container needs this, as a view without it would be only as high as its content.
 */
const styles = StyleSheet.create({ fill: { flex: 1 } });
