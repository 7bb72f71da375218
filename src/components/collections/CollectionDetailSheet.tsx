// Lists a collection's books, newest first. Each can be opened or removed from the collection.

import { StyleSheet, useWindowDimensions, View } from "react-native";
import { collectionUtil } from "@/kit/library/collectionUtil";
import { outsideTrash } from "@/kit/library/trash";
import type { Book } from "@/kit/records/records";
import { useT } from "@/locales/i18n";
import { readKeys } from "@/services/records/databaseService";
import { toast } from "@/services/toast";
import { useManagerStore } from "@/stores/managerStore";
import { refreshLibrary } from "@/stores/refreshLibrary";
import { Button } from "../base/Button";
import { EmptyGeneralPage } from "../base/EmptyGeneralPage";
import { RecordList } from "../base/RecordList";
import { useAsyncValue } from "../base/useAsyncValue";
import { BookListItem } from "../books/BookListItem";
import { hydrateBooks } from "../library/hydrateBooks";
import { AppSheet } from "../sheets/AppSheet";
import { closeSheetNamed } from "../sheets/sheetRequests";

/**
 * Mounts the content only while this sheet is the current one, so nothing is read for a closed
 * sheet. The store's `currentBook` is then the collection in the form of a book. Using its key as
 * the React key starts afresh for another collection instead of showing the former one's members
 * for a moment.
 */
export function CollectionDetailSheet() {
  const isShown = useManagerStore((state) => state.currentSheet === "collectionDetailSheet");
  const entry = useManagerStore((state) => state.currentBook);
  return isShown ? <MembersSheet key={entry.key} entry={entry} /> : null;
}

function MembersSheet({ entry }: { entry: Book }) {
  const t = useT();
  const window = useWindowDimensions();
  const renderFlag = useManagerStore((state) => state.renderFlag);
  // Undefined until the first read ends. `renderFlag` is a dependency so that the members are read
  // again when the library has changed.
  const members = useAsyncValue(() => membersOf(entry.key), [entry.key, renderFlag]);

  // Takes the book out of this collection only; the book itself is not deleted. The change is made
  // first, so the refresh that follows already finds the shorter list.
  const handleRemoveBook = async ({ key }: Book) => {
    collectionUtil.removeBooksFromCollection(entry.key, [key]);
    toast.success(t("Modification successful"), { id: "collection" });
    await refreshLibrary();
  };
  const renderMember = (book: Book) => (
    <View style={styles.row}>
      <View style={styles.book}>
        <BookListItem book={book} />
      </View>
      <Button
        kind="icon"
        icon="minus-circle"
        label={`${t("Remove from collection")}: ${book.name}`}
        onPress={() => handleRemoveBook(book)}
      />
    </View>
  );

  // The current name is preferred to the one in `entry`, which may date from before a renaming.
  // The message for an empty collection needs a known length of 0; while the members are still
  // being read, the sheet shows neither message nor list.
  return (
    <AppSheet
      title={collectionUtil.getCollection(entry.key)?.name ?? entry.name}
      height={window.height * 0.75}
      onDismiss={() => closeSheetNamed("collectionDetailSheet")}
    >
      {members?.length === 0 ? (
        <EmptyGeneralPage title="Empty" height={200} />
      ) : (
        members && <RecordList keys={members} read={hydrateBooks} renderItem={renderMember} />
      )}
    </AppSheet>
  );
}

/**
 * Returns the keys to list, last member first. For members a, b and c with b in the trash, the
 * result is c, a. Keys without a book record are left out too, as there would be nothing to show
 * for them. `filter` makes a new array, so `reverse` leaves the collection's own order alone.
 */
async function membersOf(key: string): Promise<string[]> {
  const books = await readKeys("books");
  const members = outsideTrash(collectionUtil.getCollection(key)?.books ?? []);
  return members.filter((member) => books?.has(member)).reverse();
}

const styles = StyleSheet.create({
  row: { flexDirection: "row", alignItems: "center", paddingStart: 5, paddingEnd: 10 },
  book: { flex: 1 },
});
