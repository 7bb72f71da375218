// The reader's menu sheet. The buttons of the action bar below it choose its page.

import { BottomSheetModalProvider } from "@gorhom/bottom-sheet";
import { type ComponentProps, type ComponentType, type RefObject, useRef, useState } from "react";
import { ScrollView, StyleSheet, View } from "react-native";
import { AppSheet } from "@/components/sheets/AppSheet";
import { PickerSheet } from "@/components/sheets/PickerSheet";
import { isOn } from "@/kit/settings/setting";
import { useT } from "@/locales/i18n";
import { useReaderStore } from "@/stores/readerStore";
import { hideControls } from "../session/controls";
import { actionBarHeight, ReaderActionConfig } from "./bars/actionBar";
import { ReaderChapterCollapsedList } from "./contents/ReaderChapterCollapsedList";
import { ReaderChapterList } from "./contents/ReaderChapterList";
import { ReaderBookmarkList } from "./marks/ReaderBookmarkList";
import { ReaderNoteList } from "./marks/ReaderNoteList";
import { ReaderThemeOption } from "./theme/ReaderThemeOption";

/**
 * Shows one page of the reader's menu in a sheet, chosen by the store's `actionMode`. The reader
 * hands in its own settings page, which gets the scroll view around it and a way to open a picker.
 * The picker is state of the sheet component, which draws it outside the sheet's provider. Leaving
 * or dismissing the sheet goes through hideControls, so the bars and the sheet close together.
 */
export type Picker = Omit<ComponentProps<typeof PickerSheet>, "onClose">;

export interface SettingsPageProps {
  /** The scroll view around the page. */
  scrollViewRef: RefObject<ScrollView | null>;
  /** Opens a list of choices over the sheet and the action bar. */
  openPicker: (picker: Picker) => void;
}

export type SettingsPage = ComponentType<SettingsPageProps>;

/**
 * The page view is keyed by the page's name, so a change of page mounts a new view, and state or
 * scroll position of the previous page is not carried over.
 */
export function ReaderMenuSheet({ Settings }: { Settings: SettingsPage }) {
  const t = useT();
  const page = useReaderStore((state) => state.actionMode);
  const scrollViewRef = useRef<ScrollView>(null);
  // Null means that no picker is open. The settings page sets it through `openPicker`, and closing
  // the picker sets it back to null.
  const [picker, setPicker] = useState<Picker | null>(null);
  // Undefined when no entry has this key, as with an empty mode. The sheet then gets an empty
  // title.
  const title = ReaderActionConfig.find(({ key }) => key === page)?.title;
  return (
    <>
      {/* Its own provider keeps this sheet below the action bar. Those of the root provider cover the whole screen. */}
      <BottomSheetModalProvider>
        <AppSheet title={title ? t(title) : ""} height={550} onLeave={hideControls} onDismiss={hideControls}>
          <View key={page} style={styles.page}>
            {page === "content" && <Contents />}
            {page === "note" && <ReaderNoteList />}
            {page === "bookmark" && <ReaderBookmarkList />}
            {(page === "theme" || page === "setting") && (
              <ScrollView ref={scrollViewRef} contentContainerStyle={styles.rows}>
                {page === "theme" && <ReaderThemeOption />}
                {page === "setting" && <Settings scrollViewRef={scrollViewRef} openPicker={setPicker} />}
              </ScrollView>
            )}
          </View>
        </AppSheet>
      </BottomSheetModalProvider>
      {picker && <PickerSheet {...picker} onClose={() => setPicker(null)} />}
    </>
  );
}

function Contents() {
  // The selector answers with a boolean, so a new chapter list causes a render here only when it
  // goes from empty to filled or back.
  const isEmpty = useReaderStore((state) => state.currentChapterList.length === 0);
  if (isEmpty) return null;
  return isOn("isCollapseToc") ? <ReaderChapterCollapsedList /> : <ReaderChapterList />;
}

/**
 * The bottom margin equals the height of the action bar, 75 + 65 = 140, since the bar lies over
 * the lower end of the sheet and would hide the last rows.
 */
const styles = StyleSheet.create({
  page: { flex: 1, minHeight: 0, marginBottom: actionBarHeight },
  rows: { paddingHorizontal: 20, paddingBottom: 12 },
});
