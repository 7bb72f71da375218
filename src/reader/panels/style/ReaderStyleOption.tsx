// The menu page for typography and layout. Its rows are defined in `styleRows.ts`.

import { useTheme } from "expo-router/react-navigation";
import { useEffect, useReducer, useRef, useState } from "react";
import { type LayoutChangeEvent, StyleSheet, View } from "react-native";
import { Button } from "@/components/base/Button";
import { Text } from "@/components/base/Text";
import { storeSetting } from "@/components/options/storeSetting";
import { SettingsRows } from "@/components/settings/SettingsRows";
import { withStoredChoice } from "@/components/settings/shownLabel";
import type { Book } from "@/kit/records/records";
import { useT } from "@/locales/i18n";
import { useManagerStore } from "@/stores/managerStore";
import { useReaderStore } from "@/stores/readerStore";
import { openOverReader } from "../../session/controls";
import type { SettingsPageProps } from "../ReaderMenuSheet";
import { SliderRow } from "./SliderRow";
import { firstRows, hasOwnStyle, type StyleRow, styleGroups } from "./styleRows";

/**
 * Draws the rows of `firstRows` and, once unfolded, of `styleGroups`, leaving out those whose
 * `shownFor` refuses the book. `Row` picks the control by the row's kind. Settings are not React
 * state, so menu and switch rows call `redraw` after a change, which renders the whole page and
 * reads the values again. Folding works together with the sheet's scroll view: layout events tell
 * how far to scroll, and a timer puts off the removal of the groups.
 */
export function ReaderStyleOption({ scrollViewRef, openPicker }: SettingsPageProps) {
  const t = useT();
  const { colors } = useTheme();
  const book = useManagerStore((state) => state.currentBook);
  const redraw = useSettingsOfRows();
  const { isUnfolded, toggle, onFirstRowsLayout, onGroupsLayout } = useFolding(scrollViewRef);

  const draw = (rows: readonly StyleRow[]) =>
    rows.map((row) => {
      // Switching to the book's own style changes the values, so the controls are mounted anew to read them.
      const key = row.key === "isSeperateStyle" ? row.key : `${row.key} ${hasOwnStyle(book)}`;
      return <Row key={key} {...{ row, book, openPicker, redraw }} />;
    });
  // Runs at each render, so a row that depends on another setting comes or goes with the next
  // `redraw`. A group left without rows loses its heading too.
  const shown = (rows: readonly StyleRow[]) => rows.filter(({ shownFor }) => shownFor(book));

  return (
    <>
      <View onLayout={onFirstRowsLayout}>{draw(shown(firstRows))}</View>
      <Button
        icon={isUnfolded ? "chevron-up" : "chevron-down"}
        label={t(isUnfolded ? "Show fewer settings" : "More settings")}
        aria-expanded={isUnfolded}
        color={colors.text}
        onPress={toggle}
        style={[styles.more, { backgroundColor: colors.background }]}
      />
      {isUnfolded && (
        <View onLayout={onGroupsLayout}>
          {styleGroups
            .filter(({ rows }) => shown(rows).length > 0)
            .map(({ title, rows }) => (
              <View key={title} role="group" aria-label={t(title)}>
                <Text isBold role="heading" style={styles.heading}>
                  {t(title)}
                </Text>
                {draw(shown(rows))}
              </View>
            ))}
        </View>
      )}
    </>
  );
}

interface RowProps extends Pick<SettingsPageProps, "openPicker"> {
  row: StyleRow;
  book: Book;
  /** Call it when a setting has changed, as other rows may depend on it. */
  redraw: () => void;
}

/**
 * Menu and switch rows take their value while rendering, so they show a change only after
 * `redraw`. Slider and section rows do not get that function.
 */
function Row({ row, book, openPicker, redraw }: RowProps) {
  switch (row.kind) {
    case "slider":
      return <SliderRow {...row.slider} />;
    case "section":
      return <row.Section bookKey={book.key} />;
    case "link":
      return <SettingsRows rows={[{ title: row.title, onPress: () => openOverReader(row.path) }]} />;
    case "picker": {
      const { title, value, sheet } = row.picker(book);
      return <SettingsRows rows={[{ title, value, onPress: () => openPicker(sheet) }]} />;
    }
    case "menu":
      return (
        <SettingsRows
          rows={[withStoredChoice(row.menu)]}
          onSelect={(key, value) => {
            // Has to come before `redraw`, because `withStoredChoice` looks up the stored value
            // during the render.
            storeSetting(key, value);
            redraw();
          }}
        />
      );
    case "switch":
      return (
        <SettingsRows
          rows={[row.row(book)]}
          onSwitch={(_, value) => {
            // What `before` returns is handed on to `SettingsRows`, and is undefined for a row
            // without it. It runs ahead of `redraw`, so that the new render sees what it changed.
            const answer = row.before?.(value === "yes", book);
            redraw();
            return answer;
          }}
        />
      );
  }
}

/** Loads the lists of fonts and parsers, and returns a function that redraws the rows. */
function useSettingsOfRows(): () => void {
  // The result is not used: the subscription renders the page when a picker changes either font.
  // One string serves for both, as an array built here would count as changed on every update.
  useReaderStore((state) => `${state.fontFamily} ${state.subFontFamily}`);
  const [, redraw] = useReducer((count: number) => count + 1, 0);
  useEffect(() => {
    const app = useManagerStore.getState();
    useReaderStore.getState().fetchFontFamily();
    useReaderStore.getState().fetchSubFontFamily();
    app.fetchFontList();
    app.fetchCustomFonts();
    app.fetchTxtParserList();
    // The first render took place before these calls, so this one picks up what they have put into
    // the stores by now.
    redraw();
  }, []);
  return redraw;
}

function useFolding(scrollViewRef: SettingsPageProps["scrollViewRef"]) {
  const animated = useManagerStore((state) => !state.isEinkMode);
  const [isUnfolded, setUnfolded] = useState(false);
  // Kept in a ref because a change to either must not cause a render. `buttonTop` is the height of
  // the first rows, `isUnfolding` is true from the press until the groups are laid out.
  const now = useRef({ buttonTop: 0, isUnfolding: false });
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  // Stops a pending fold when the page goes away.
  useEffect(() => () => clearTimeout(timer.current), []);
  return {
    isUnfolded,
    toggle() {
      // Keeps at most one fold pending: a second press within the 300 ms starts the wait again.
      clearTimeout(timer.current);
      now.current.isUnfolding = !isUnfolded;
      if (!isUnfolded) return setUnfolded(true);
      // Folding scrolls up first and removes the groups 300 ms later. Removed at once, they would
      // shorten the content under a scroll that is still running.
      scrollViewRef.current?.scrollTo({ y: 0, animated });
      timer.current = setTimeout(() => setUnfolded(false), 300);
    },
    onFirstRowsLayout({ nativeEvent }: LayoutChangeEvent) {
      now.current.buttonTop = nativeEvent.layout.height;
    },
    // The scroll cannot start in `toggle`, since the groups take up no space until they are
    // rendered and laid out.
    onGroupsLayout() {
      // Only after "More settings" was pressed, not when a single row appears or disappears.
      if (now.current.isUnfolding) scrollViewRef.current?.scrollTo({ y: now.current.buttonTop, animated });
      now.current.isUnfolding = false;
    },
  };
}

const styles = StyleSheet.create({
  more: { marginTop: 8, borderRadius: 10 },
  heading: { fontSize: 14, opacity: 0.6, marginTop: 20 },
});
