// The sheet behind the action bar. It shows the page that the bar's buttons have chosen.

import { BottomSheetModalProvider } from "@gorhom/bottom-sheet";
import { type ComponentProps, type ComponentType, type RefObject, useRef, useState } from "react";
import { ScrollView, StyleSheet, View } from "react-native";
import { AppSheet } from "@/components/sheets/AppSheet";
import { PickerSheet } from "@/components/sheets/PickerSheet";
import { isOn } from "@/kit/settings/setting";
import { useT } from "@/locales/i18n";
import { useReaderStore } from "@/stores/readerStore";
import { hideMenu } from "../session/menu";
import { actionBarHeight, ReaderActionConfig } from "./bars/actionBar";
import { ReaderChapterCollapsedList } from "./contents/ReaderChapterCollapsedList";
import { ReaderChapterList } from "./contents/ReaderChapterList";
import { ReaderBookmarkList } from "./marks/ReaderBookmarkList";
import { ReaderNoteList } from "./marks/ReaderNoteList";
import { ReaderThemeOption } from "./theme/ReaderThemeOption";

export type Picker = Omit<ComponentProps<typeof PickerSheet>, "onClose">;

export interface SettingsPageProps {
  /** The area that the page scrolls in. */
  scrollViewRef: RefObject<ScrollView | null>;
  /** Shows a list to choose from, over the sheet and the bar. */
  openPicker: (picker: Picker) => void;
}

export type SettingsPage = ComponentType<SettingsPageProps>;

export function ReaderMenuSheet({ Settings }: { Settings: SettingsPage }) {
  const t = useT();
  const page = useReaderStore((state) => state.actionMode);
  const scrollViewRef = useRef<ScrollView>(null);
  const [picker, setPicker] = useState<Picker | null>(null);
  const title = ReaderActionConfig.find(({ key }) => key === page)?.title ?? "";
  return (
    <>
      {/* A host of its own keeps this sheet below the action bar; all others lie above the whole screen. */}
      <BottomSheetModalProvider>
        <AppSheet title={t(title)} height={550} onLeave={hideMenu} onDismiss={hideMenu}>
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
  const isEmpty = useReaderStore((state) => state.currentChapterList.length === 0);
  if (isEmpty) return null;
  return isOn("isCollapseToc") ? <ReaderChapterCollapsedList /> : <ReaderChapterList />;
}

const styles = StyleSheet.create({
  page: { flex: 1, minHeight: 0, marginBottom: actionBarHeight },
  rows: { paddingHorizontal: 20, paddingBottom: 12 },
});
