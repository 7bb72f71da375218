// The action buttons in the details of a book or collection, and the sheets that they open.

import Feather from "@expo/vector-icons/Feather";
import { useTheme } from "expo-router/react-navigation";
import { useRef, useState } from "react";
import { StyleSheet, View } from "react-native";
import { isInTrash } from "@/kit/library/trash";
import type { Book } from "@/kit/records/records";
import { useT } from "@/locales/i18n";
import { toast } from "@/services/toast";
import { useIsLocal } from "@/stores/libraryFiles";
import { useManagerStore } from "@/stores/managerStore";
import { refreshLibrary } from "@/stores/refreshLibrary";
import { Text } from "../base/Text";
import { Touchable } from "../base/Touchable";
import { dangerColor } from "../base/themes";
import { AddToCollectionSheet } from "../collections/AddToCollectionSheet";
import { ConfirmSheet } from "../sheets/ConfirmSheet";
import { PickerSheet } from "../sheets/PickerSheet";
import { closeSheet } from "../sheets/sheetRequests";
import { ShelfPickerSheet } from "../shelves/ShelfPickerSheet";
import * as actions from "./bookActions";
import { actionButtons, type BookAction } from "./bookActionTable";
import { clearOfflineFiles, downloadBook, shareBook } from "./bookFileActions";
import { hasDraft } from "./drafts";
import { EditBookSheet } from "./EditBookSheet";
import { handleKindle } from "./handleKindle";

/**
 * Shows a button for each entry of actionButtons and runs the handler of that name on a press. A
 * handler either acts at once or sets `asking`, which mounts a sheet below the grid whose callback
 * then does the work. As `asking` holds a single action, two of these sheets are never open
 * together. If a draft of the edit form exists for this key, the edit sheet is open from the first
 * render; a later draft needs a new mount to have this effect.
 */
export function BookDetailActionButton({ book }: { book: Book }) {
  const t = useT();
  const { colors } = useTheme();
  const { key } = book;
  const isCollection = book.format === "COLLECTION";
  const currentShelf = useManagerStore((state) => state.currentShelfName);
  const devices = useManagerStore((state) => state.kindleDeviceList);
  const isOffline = useIsLocal(book);
  /** The button whose sheet is open. */
  const [asking, ask] = useState<BookAction | null>(() => (hasDraft(key) ? "edit" : null));
  const onClose = () => ask(null);
  // A ref changes at once, so a second press sees it even before the next render, which state
  // would not guarantee. As it holds a set of actions, different buttons can still run side by
  // side.
  const running = useRef(new Set<BookAction>());

  // `isOn` is the state with which the pressed button was drawn, not the wanted one. handlePress
  // awaits what a handler returns, so a handler must return its promise to keep its button locked.
  // The Record type demands a handler for each BookAction.
  const handlers: Record<BookAction, (isOn: boolean) => unknown> = {
    pin: (isOn) => actions.togglePin(key, isOn),
    favorite: (isOn) => actions.toggleFavorite(key, isOn),
    edit: () => (isCollection ? actions.handleEditCollection(book) : ask("edit")),
    add: (isOn) => (isOn ? actions.removeFromCurrentShelf(key) : ask("add")),
    collection: () => ask("collection"),
    dissolve: () => ask("dissolve"),
    // When on, the button takes the item out of the trash again. On the way in, a collection asks
    // first because the books inside go along, while a single book moves without a question.
    archive(isOn) {
      if (isOn) return actions.removeFromTrash(key);
      return isCollection ? ask("archive") : actions.moveBookToTrash(key);
    },
    // Collections are handled first, so they never reach the deletion for good or the sheet, whose
    // text speaks of a book and its file.
    trash() {
      if (isCollection) return actions.dissolveCollection(key);
      return isInTrash(key) ? actions.deleteBookForGood(book) : ask("trash");
    },
    share: () => shareBook(book),
    download: (isOn) => (isOn ? clearOfflineFiles(book) : downloadBook(book)),
    // Without a device the picker would have no rows, so a message points to the setting instead.
    send: () =>
      devices.length > 0 ? ask("send") : toast.error(t("Please add Kindle device in the setting")),
  };
  // While an action is pending, another press of the same button is dropped, not queued.
  const handlePress = async (action: BookAction, isOn: boolean) => {
    if (running.current.has(action)) return;
    running.current.add(action);
    try {
      await handlers[action](isOn);
    } finally {
      // Stands in finally so that a handler that throws does not leave its button without effect
      // until the next mount.
      running.current.delete(action);
    }
  };

  return (
    <View style={styles.grid}>
      {actionButtons(key, currentShelf, isOffline).map(({ key: action, label, icon, isOn }) => (
        <Touchable
          key={action}
          aria-label={t(label)}
          onPress={() => handlePress(action, isOn)}
          style={styles.button}
        >
          {action === "trash" ? (
            <View style={[styles.circle, { backgroundColor: dangerColor }]}>
              <Feather name={icon} size={22} color="#ffffff" />
            </View>
          ) : (
            <View style={[styles.circle, { backgroundColor: colors.background }]}>
              <Feather name={icon} size={22} color={colors.text} />
            </View>
          )}
          <Text numberOfLines={3} maxFontSize={14.5} style={styles.label}>
            {t(label)}
          </Text>
        </Touchable>
      ))}
      {asking === "edit" && <EditBookSheet book={book} onClose={onClose} />}
      {asking === "add" && (
        <ShelfPickerSheet onPick={(shelf) => actions.addToShelf(shelf, [key])} onClose={onClose} />
      )}
      {asking === "collection" && (
        <AddToCollectionSheet
          bookKeys={[key]}
          onAdded={() => {
            closeSheet();
            // Not awaited, so nothing here waits for the library to be read again.
            void refreshLibrary();
          }}
          onClose={onClose}
        />
      )}
      {asking === "dissolve" && (
        <ConfirmSheet
          title={t("Dissolve collection")}
          onConfirm={() => actions.dissolveCollection(key)}
          onClose={onClose}
        />
      )}
      {asking === "archive" && (
        <ConfirmSheet
          title={t("Delete collection")}
          text={t(
            "This action will remove this collection, and the books inside will be moved to the recycle bin",
          )}
          onConfirm={() => actions.moveCollectionToTrash(key)}
          onClose={onClose}
        />
      )}
      {asking === "trash" && (
        <ConfirmSheet
          title={t("Permanently delete")}
          text={t(
            "The book, its file and its notes will be deleted on all your devices and in your drive. This cannot be undone.",
          )}
          onConfirm={() => actions.deleteBookForGood(book)}
          onClose={onClose}
        />
      )}
      {asking === "send" && (
        <PickerSheet
          title={t("Send to Kindle")}
          rows={devices.map((name) => ({ value: name, label: name }))}
          current=""
          onPick={(device) => handleKindle(book, device)}
          onClose={onClose}
        />
      )}
    </View>
  );
}

/**
 * Four buttons of 25% fill a row and a fifth wraps. The negative margin extends the grid by 10 at
 * both sides, which gives each button 5 more in width. The radius of the circle must stay half its
 * size, 23 of 46.
 */
const styles = StyleSheet.create({
  grid: { flexDirection: "row", flexWrap: "wrap", marginHorizontal: -10 },
  button: { width: "25%", alignItems: "center", gap: 4, paddingVertical: 4, paddingHorizontal: 2 },
  circle: { width: 46, height: 46, borderRadius: 23, alignItems: "center", justifyContent: "center" },
  label: { fontSize: 12, textAlign: "center" },
});
