// Adds books to a collection, either an existing or a new one.

import { useState } from "react";
import { FlatList } from "react-native";
import { collectionUtil } from "@/kit/library/collectionUtil";
import { compareKeys } from "@/kit/records/recordKey";
import { useT } from "@/locales/i18n";
import { toast } from "@/services/toast";
import { Button } from "../base/Button";
import { EmptyGeneralPage } from "../base/EmptyGeneralPage";
import { ListRow } from "../base/ListRow";
import { AppSheet } from "../sheets/AppSheet";
import { NameSheet } from "../sheets/NameSheet";
import { SheetButtons } from "../sheets/SheetButtons";

/**
 * The keys may include empty ones and those of collections, which `addTo` leaves out.
 */
interface AddToCollectionSheetProps {
  bookKeys: readonly string[];
  /** Called when a collection was chosen, even if it already contained all the books. */
  onAdded: () => void;
  onClose: () => void;
}

export function AddToCollectionSheet({ bookKeys, onAdded, onClose }: AddToCollectionSheetProps) {
  const t = useT();
  const [isCreating, setCreating] = useState(false);
  // Sorted by key in descending order. The list is read again on each render, so a collection
  // created from here appears with the next one.
  const collections = collectionUtil.getCollectionList().sort((a, b) => compareKeys(b.key, a.key));

  const addTo = (collectionKey: string) => {
    // Dropping the keys of collections keeps one collection from being put into another. If no key
    // remains, the sheet stays open and neither callback runs.
    const keys = bookKeys.filter((key) => key && !collectionUtil.isCollection(key));
    if (keys.length === 0) return;
    const { added, movedFrom } = collectionUtil.addBooksToCollection(collectionKey, keys);
    // Serves as text and as a flag: it is empty unless books left other collections. For
    // `movedFrom` of A and B it ends in ": A, B)".
    const moved = movedFrom.length > 0 ? ` (${t("Moved from collection")}: ${movedFrom.join(", ")})` : "";
    // The message about duplicates appears only if nothing was added and nothing was moved.
    if (added > 0 || moved) toast.success(t("Addition successful") + moved);
    else toast.plain(t("Duplicate book"));
    // The sheet is closed before the caller hears of the addition, also when all the books were
    // duplicates.
    onClose();
    onAdded();
  };

  // Returns undefined on success and otherwise the problem, not yet translated. `createCollection`
  // does not tell why it refused, so the name is examined afterwards: one of only spaces counts as
  // missing, any other as taken.
  const create = (name: string) => {
    if (collectionUtil.createCollection(name)) return undefined;
    return name.trim() ? "Collection name already exists" : "Collection name is required";
  };

  // The name sheet is a sibling, not a replacement, so the list stays mounted behind it and is
  // there again when it closes.
  return (
    <>
      <AppSheet title={t("Add to collection")} height={480} onDismiss={onClose}>
        <FlatList
          data={collections}
          renderItem={({ item }) => (
            <ListRow icon="layers" label={item.name} onPress={() => addTo(item.key)} />
          )}
          ListEmptyComponent={<EmptyGeneralPage title="Empty" height={220} />}
        />
        <SheetButtons>
          <Button icon="plus" label={t("Create collection")} onPress={() => setCreating(true)} />
        </SheetButtons>
      </AppSheet>
      {isCreating && (
        <NameSheet
          title="Create collection"
          placeholder="Collection name"
          onCreate={create}
          onClose={() => setCreating(false)}
        />
      )}
    </>
  );
}
