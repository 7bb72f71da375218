// The lines in the border of the page: the chapter above, time, title and progress below.

import { useTheme } from "expo-router/react-navigation";
import { useEffect, useState } from "react";
import { StyleSheet, View } from "react-native";
import { useStore } from "zustand";
import { Text } from "@/components/base/Text";
import { type Battery, watchBattery } from "@/device/battery";
import { isOn } from "@/kit/settings/setting";
import { useReaderStore } from "@/stores/readerStore";
import { BatteryIcon } from "./BatteryIcon";
import type { ReadingSession } from "./session/readingSession";

/**
 * Shows the chapter in the page's upper border, and battery, time, book title and progress in the
 * lower one. Header and footer are independent components that read the stores themselves and
 * share only the line colour and the styles. Only the footer needs the session, for the book's
 * name and the page numbers.
 */
export function PageHeader() {
  const chapter = useReaderStore((state) => state.currentChapter);
  const color = useLineColor();
  // Returns only after the hooks above, since React needs the same hooks in the same order on each
  // render, also when the setting changes.
  if (isOn("isHideHeader")) return null;
  return (
    <View style={[styles.line, styles.header]}>
      <Text numberOfLines={1} style={[styles.text, { color }]}>
        {chapter}
      </Text>
    </View>
  );
}

export function PageFooter({ session }: { session: ReadingSession }) {
  // Without a selector this follows the whole screen state, so any change to it renders the footer
  // again.
  const { progress } = useStore(session.screen);
  const percentage = useReaderStore((state) => state.percentage);
  const footerMargin = useReaderStore((state) => state.footerMargin);
  const color = useLineColor();
  const battery = useBattery();
  // Stands below the hooks for the same reason as in the header; the battery is therefore watched
  // even while the footer is hidden.
  if (isOn("isHideFooter")) return null;
  const text = [styles.text, { color }];
  const time = new Date().toLocaleTimeString([], { hour: "2-digit", minute: "2-digit" });
  return (
    <View style={[styles.line, styles.footer, { paddingHorizontal: footerMargin }]}>
      <View style={styles.side}>
        {battery && <BatteryIcon level={battery.level * 100} isCharging={battery.isCharging} color={color} />}
        <Text numberOfLines={1} style={text}>
          {time}
        </Text>
      </View>
      <Text numberOfLines={1} style={[text, styles.title]}>
        {session.book.name}
      </Text>
      <View style={[styles.side, styles.end]}>
        {!!progress?.totalPage && (
          <Text numberOfLines={1} style={text}>
            {`${percentage}%  ${progress.currentPage}/${progress.totalPage}`}
          </Text>
        )}
      </View>
    </View>
  );
}

function useLineColor() {
  const { colors } = useTheme();
  // A text colour chosen in the reader wins; if it is unset or empty, the theme's colour is used.
  return useReaderStore((state) => state.textColor) || colors.text;
}

function useBattery(): Battery | null {
  const [battery, setBattery] = useState<Battery | null>(null);
  // The function that watchBattery returns ends the subscription on unmount.
  useEffect(() => watchBattery(setBattery), []);
  return battery;
}

/**
 * Both sides have flex 1 and so get equal widths, which keeps the title centred however long the
 * time or the page numbers are.
 */
const styles = StyleSheet.create({
  // As high as the border that the page leaves free.
  line: { position: "absolute", left: 0, right: 0, height: 20, opacity: 0.5 },
  header: { top: 0, paddingHorizontal: 20, justifyContent: "center" },
  footer: { bottom: 0, flexDirection: "row", alignItems: "center" },
  text: { fontSize: 12 },
  side: { flex: 1, flexDirection: "row", alignItems: "center" },
  end: { justifyContent: "flex-end" },
  title: { maxWidth: "40%", textAlign: "center" },
});
