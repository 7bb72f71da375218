// Preloads the reader's page and its engine while the library is open.

import { usePathname } from "expo-router";
import { useEffect } from "react";
import { useWindowDimensions } from "react-native";
import { useSafeAreaInsets } from "react-native-safe-area-context";
import { preloadPage } from "@/device/pages/pageFrame";
import { fetchScript } from "@/services/localServer/fetchScript";
import { useManagerStore } from "@/stores/managerStore";
import { useReaderStore } from "@/stores/readerStore";
import { pageAddress } from "./pageAddress";
import { getReadingMode } from "./readingMode";

/** Lets the library load first. */
const delay = 700;

/**
 * Schedules one preload once the library's route is showing and a server address is known. Leaving
 * the library, or a change of margin, width or orientation, cancels a timer that is still waiting,
 * and the next run starts the delay anew.
 */
export function usePreloadedReader(): void {
  const isInLibrary = usePathname() === "/";
  const serverUrl = useManagerStore((state) => state.serverUrl);
  const margin = useReaderStore((state) => state.mobileMargin);
  const window = useWindowDimensions();
  const insets = useSafeAreaInsets();
  // The width between the side insets: a window of 800 with insets of 40 and 0 gives 760. The
  // orientation is judged by the whole window instead.
  const width = window.width - insets.left - insets.right;
  const isWide = window.width > window.height;
  useEffect(() => {
    if (!isInLibrary || !serverUrl) return;
    const timer = setTimeout(() => {
      const { mode } = getReadingMode({ isWide, isPaginated: false, isEink: false, isAutoReading: false });
      const uri = pageAddress(serverUrl, { margin, width, mode });
      // `fetchScript` is given an object with `current`, the shape of a ref, so the bare view is
      // wrapped in one.
      preloadPage(uri, (view) => void fetchScript({ current: view }, serverUrl));
    }, delay);
    return () => clearTimeout(timer);
  }, [isInLibrary, serverUrl, margin, width, isWide]);
}
