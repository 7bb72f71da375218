// The page's header with the chapter's title, and its footer with time, book title and progress.

import { useTheme } from "expo-router/react-navigation";
import { useEffect, useState } from "react";
import { StyleSheet, View } from "react-native";
import { useStore } from "zustand";
import { MaxFontSize, Text } from "@/components/base/Text";
import { type Battery, watchBattery } from "@/device/system/battery";
import { isOn } from "@/kit/settings/setting";
import { useReaderStore } from "@/stores/readerStore";
import { BatteryIcon } from "./BatteryIcon";
import { ReaderTheme } from "./ReaderTheme";
import type { ReadingSession } from "./session/readingSession";

/**
 * Lays a header and a footer over the page, each of which a setting can hide. The margins come
 * from the session's screen store, the chapter and percentage from the reader store, and the
 * battery from a subscription of the footer's own. Chapter, progress and percentage pass through
 * useHeld, so a snapshot of the old page keeps its texts while the stores already describe the
 * next one.
 */
interface PageLinesProps {
  session: ReadingSession;
  /** Stay as they are, because they belong to a snapshot of the page and the next one is already open. */
  isHeld?: boolean;
}

export function PageHeaderAndFooter({ session, isHeld = false }: PageLinesProps) {
  const sideRoom = useStore(session.screen, (state) => state.sideRoom);
  // One height serves both lines: the header takes it at the top edge, the footer at the bottom.
  const headRoom = useStore(session.screen, (state) => state.headRoom);
  return (
    <ReaderTheme>
      <View style={[StyleSheet.absoluteFill, { marginHorizontal: sideRoom }]}>
        {/* Larger text would not fit into the page's margins. */}
        <MaxFontSize value={14}>
          {!isOn("isHideHeader") && <PageHeader height={headRoom} isHeld={isHeld} />}
          {!isOn("isHideFooter") && <PageFooter session={session} height={headRoom} isHeld={isHeld} />}
        </MaxFontSize>
      </View>
    </ReaderTheme>
  );
}

/** Returns the value from before as long as it is held. */
function useHeld<Value>(value: Value, isHeld: boolean): Value {
  // The first value is kept even if the component mounts held, so a snapshot starts with what the
  // stores contain at that moment. Value must not be a function, because useState would call it.
  const [kept, keep] = useState(value);
  // Setting state while rendering makes React render again at once; the comparison ends that after
  // one extra pass. With 12 kept and 13 arriving, a held caller still gets 12, and a caller that
  // is not held gets 13.
  if (!isHeld && kept !== value) keep(value);
  return isHeld ? kept : value;
}

function PageHeader({ height, isHeld }: { height: number; isHeld: boolean }) {
  const chapter = useHeld(
    useReaderStore((state) => state.currentChapter),
    isHeld,
  );
  const margin = useReaderStore((state) => state.mobileMargin);
  return (
    <View style={[styles.line, styles.header, { height, paddingHorizontal: 20 + margin }]}>
      <Text numberOfLines={1} style={styles.text}>
        {chapter}
      </Text>
    </View>
  );
}

function PageFooter({ session, height, isHeld }: Required<PageLinesProps> & { height: number }) {
  const { colors } = useTheme();
  // Held together with the percentage, so that both numbers describe the same page. Without a page
  // total, neither is shown.
  const progress = useHeld(
    useStore(session.screen, (state) => state.progress),
    isHeld,
  );
  const percentage = useHeld(
    useReaderStore((state) => state.percentage),
    isHeld,
  );
  // The sum may be negative, which is no valid padding: 10 and -25 give 0, while 10 and 5 give 15.
  const inset = useReaderStore((state) => Math.max(0, state.footerMargin + state.mobileMargin));
  const battery = useBattery();
  // The empty list selects the device's default locale, which decides between 12 and 24 hours.
  const time = new Date().toLocaleTimeString([], { hour: "2-digit", minute: "2-digit" });
  return (
    <View style={[styles.line, styles.footer, { height, paddingHorizontal: inset }]}>
      <View style={styles.side}>
        {battery && (
          <BatteryIcon level={battery.level * 100} isCharging={battery.isCharging} color={colors.text} />
        )}
        <Text style={styles.text}>{time}</Text>
      </View>
      <Text numberOfLines={1} style={[styles.text, styles.title]}>
        {session.book.name}
      </Text>
      <View style={[styles.side, styles.end]}>
        {!!progress?.totalPage && (
          <Text style={styles.text}>{`${percentage}%  ${progress.currentPage}/${progress.totalPage}`}</Text>
        )}
      </View>
    </View>
  );
}

function useBattery(): Battery | null {
  const [battery, setBattery] = useState<Battery | null>(null);
  // What watchBattery returns becomes the effect's cleanup, and the empty list keeps one
  // subscription for as long as the footer is mounted. Until the first report battery is null and
  // the icon is left out.
  useEffect(() => watchBattery(setBattery), []);
  return battery;
}

const styles = StyleSheet.create({
  line: { position: "absolute", left: 0, right: 0, opacity: 0.5 },
  header: { top: 0, justifyContent: "center" },
  footer: { bottom: 0, flexDirection: "row", alignItems: "center", gap: 8 },
  text: { fontSize: 12, lineHeight: 18 },
  // A long title is cut off before the numbers are.
  side: { flexGrow: 1, flexShrink: 0, flexDirection: "row", alignItems: "center" },
  end: { justifyContent: "flex-end" },
  title: { flexShrink: 1, maxWidth: "40%", textAlign: "center" },
});
