// The progress slider, between buttons for the previous and the next chapter.

import { useTheme } from "expo-router/react-navigation";
import { useState } from "react";
import { StyleSheet, View } from "react-native";
import { Button } from "@/components/base/Button";
import { Chevron } from "@/components/base/Chevron";
import { Slider } from "@/components/options/Slider";
import { useT } from "@/locales/i18n";
import type { TextKey } from "@/locales/textKey";
import { useReaderStore } from "@/stores/readerStore";
import { WebViewUtil } from "../../bridge/webViewUtil";
import { goToPercentage } from "../../session/jump";
import { sliderRowHeight } from "./actionBar";

/**
 * Shows the reading progress as a slider and moves the reader by percentage or by chapter. The
 * slider follows the store's percentage, apart from the time after a drag, when it keeps the
 * dropped value. Chapter steps take one of two ways: a command to the web view if there is one,
 * else a new chapter index in the store.
 */
export function ProgressSlider() {
  const t = useT();
  const { colors } = useTheme();
  const hasChapters = useReaderStore((state) => state.currentChapterList.length > 0);
  const percentage = useReaderStore((state) => state.percentage);
  // After a drag the thumb stays where it was dropped until the new position is reported.
  const [shown, setShown] = useState({ value: percentage, percentage });
  // Setting state during render replaces the old value before it is painted. After a drag from 40
  // to 70 the state is 70 beside 40, and the thumb stays. When the store then says 71, 40 no
  // longer matches and the thumb moves to 71.
  if (shown.percentage !== percentage) setShown({ value: percentage, percentage });
  // Has to come after the hooks, which must run in the same order on each render. The empty row
  // keeps the bar's height.
  if (!hasChapters) return <View style={styles.row} />;

  const commit = (value: number) => {
    // Kept with the percentage from before the jump, so that the next change of it ends the hold.
    setShown({ value, percentage });
    goToPercentage(value);
  };
  const chapterButton = (step: 1 | -1, label: TextKey) => (
    <Button
      kind="icon"
      label={t(label)}
      icon={<Chevron pointsBack={step < 0} size={24} color={colors.text} />}
      onPress={() => turnChapter(step)}
    />
  );
  return (
    <View style={styles.row}>
      {chapterButton(-1, "Previous chapter")}
      <Slider
        label={t("Reading progress")}
        value={Math.round(shown.value)}
        minValue={0}
        maxValue={100}
        step={1}
        unit="%"
        color={colors.text}
        onCommit={commit}
      />
      {chapterButton(1, "Next chapter")}
    </View>
  );
}

/** The engine reports its new position itself. The other readers follow `currentChapterDocIndex`. */
function turnChapter(step: 1 | -1): void {
  const { webviewRef, currentChapterList, currentChapterDocIndex, setCurrentChapterDocIndex } =
    useReaderStore.getState();
  if (webviewRef?.current) {
    if (step > 0) WebViewUtil.generalAction(webviewRef, "nextChapter", "next-chapter");
    else WebViewUtil.generalAction(webviewRef, "prevChapter", "prev-chapter");
    return;
  }
  // Needs the list in ascending order of index, as the first match from either end is taken for
  // the nearest. With chapters at 0, 4 and 9 and page 6 on show, next gives 9 and previous gives
  // 4, the start of the current chapter.
  const entry =
    step > 0
      ? currentChapterList.find(({ index }) => index > currentChapterDocIndex)
      : currentChapterList.findLast(({ index }) => index < currentChapterDocIndex);
  // Before the first or after the last chapter nothing is found, and the page stays.
  if (entry) setCurrentChapterDocIndex(entry.index);
}

const styles = StyleSheet.create({
  row: { height: sliderRowHeight, flexDirection: "row", alignItems: "center" },
});
