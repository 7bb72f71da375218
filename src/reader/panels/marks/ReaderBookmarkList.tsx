// The menu page with the open book's bookmarks.

import { useMemo } from "react";
import { StyleSheet, View } from "react-native";
import { Button } from "@/components/base/Button";
import { Text } from "@/components/base/Text";
import { themes } from "@/components/base/themes";
import type { Bookmark } from "@/kit/records/records";
import { i18n, useT } from "@/locales/i18n";
import { DatabaseService } from "@/services/records/databaseService";
import { toast } from "@/services/toast";
import { useBookmarkStore } from "@/stores/bookmarkStore";
import { useManagerStore } from "@/stores/managerStore";
import { useReaderStore } from "@/stores/readerStore";
import { groupBookmarksByChapter } from "./byChapter";
import { MarkList } from "./MarkList";

/**
 * Lists the open book's bookmarks by chapter, each with a button that deletes it. The rows are
 * derived from the bookmark store, filtered by the book's key. A deletion goes to the database
 * first, then the store is fetched again, and last the reader's own state is brought in line.
 */
export function ReaderBookmarkList() {
  const t = useT();
  const key = useManagerStore((state) => state.currentBook.key);
  const all = useBookmarkStore((state) => state.bookmarks);
  const groups = useMemo(
    () => groupBookmarksByChapter(all.filter(({ bookKey }) => bookKey === key)),
    [all, key],
  );
  return (
    <MarkList
      groups={groups}
      renderEntry={({ label }) => (
        <View style={styles.entry}>
          <View style={styles.bar} />
          <Text numberOfLines={3} style={styles.label}>
            {label}
          </Text>
        </View>
      )}
      renderControl={(bookmark) => (
        <Button kind="icon" icon="trash-2" label={t("Delete")} onPress={() => deleteBookmark(bookmark)} />
      )}
    />
  );
}

async function deleteBookmark({ key }: Bookmark): Promise<void> {
  // When the deletion is reported as failed, the store and the reader's state stay as they were,
  // so the bookmark remains listed.
  if (!(await DatabaseService.deleteRecord(key, "bookmarks"))) {
    toast.error(i18n.t("Operation failed"));
    return;
  }
  // Without this the deleted bookmark would stay on screen, as nothing here removes it from the
  // store directly.
  await useBookmarkStore.getState().fetchBookmarks();
  // Read after the waiting, so that it is the reader's present bookmark that is compared. If that
  // is another one, its mark and header title must stay.
  if (useReaderStore.getState().currentBookmark?.key !== key) return;
  useReaderStore.setState({ currentBookmark: null, isShowBookmark: false, readerHeaderTitle: "" });
}

const styles = StyleSheet.create({
  entry: { flexDirection: "row", gap: 10 },
  bar: { width: 4, borderRadius: 2, backgroundColor: themes.yellow.text },
  label: { flex: 1, fontSize: 15 },
});
