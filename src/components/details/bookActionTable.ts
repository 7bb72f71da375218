// The action buttons for a book or collection: which are shown, and which are in their "on" state.

import { collectionUtil } from "@/kit/library/collectionUtil";
import { ConfigService } from "@/kit/settings/configService";
import type { TextKey } from "@/locales/textKey";
import type { IconName } from "../base/Button";

export type BookAction =
  | "pin"
  | "favorite"
  | "edit"
  | "add"
  | "collection"
  | "dissolve"
  | "archive"
  | "trash"
  | "share"
  | "download"
  | "send";

interface Look {
  label: TextKey;
  icon: IconName;
}

/**
 * The buttons appear in the order of this table. `anti` is the look of an action that is already
 * on; an entry without it looks the same in both states.
 */
const BookDetailActionConfig: readonly (Look & { key: BookAction; anti?: Look })[] = [
  {
    key: "pin",
    label: "Pin to top",
    icon: "arrow-up",
    anti: { label: "Unpin from top", icon: "arrow-down" },
  },
  {
    key: "favorite",
    label: "Add to favorites",
    icon: "heart",
    anti: { label: "Remove from favorites", icon: "thumbs-down" },
  },
  { key: "edit", label: "Edit book", icon: "edit-2" },
  {
    key: "add",
    label: "Add to shelf",
    icon: "plus",
    anti: { label: "Remove from current shelf", icon: "minus" },
  },
  { key: "collection", label: "Add to collection", icon: "layers" },
  { key: "dissolve", label: "Dissolve collection", icon: "x-octagon" },
  {
    key: "archive",
    label: "Delete to trash",
    icon: "archive",
    anti: { label: "Remove from trash", icon: "truck" },
  },
  { key: "share", label: "Share books", icon: "share" },
  {
    key: "download",
    label: "Offline to local",
    icon: "download-cloud",
    anti: { label: "Clear offline files", icon: "cloud" },
  },
  { key: "send", label: "Send to Kindle", icon: "send" },
  // Last, so that it is not next to harmless actions.
  { key: "trash", label: "Permanently delete", icon: "trash-2" },
];

export interface ActionButton extends Look {
  key: BookAction;
  isOn: boolean;
}

/**
 * Only decides what is offered for a collection outside the trash. The order here has no effect,
 * as the table sets it.
 */
const ofCollection: readonly BookAction[] = ["pin", "favorite", "edit", "add", "dissolve", "archive"];

/**
 * `key` may belong to a book or a collection; whether a collection is found for it decides which
 * rules apply.
 */
export function actionButtons(key: string, currentShelf: string, isOffline: boolean): ActionButton[] {
  const collection = collectionUtil.getCollection(key);
  const isIn = (list: string) => ConfigService.getAllListConfig(list).includes(key);
  const isDeleted = isIn("deletedBooks");
  // Actions that are missing here have no "on" state and count as off.
  const states: Partial<Record<BookAction, boolean>> = {
    archive: isDeleted,
    pin: isIn("topBooks"),
    favorite: collection ? collectionUtil.isCollectionFavorite(collection) : isIn("favoriteBooks"),
    add: ConfigService.getMapConfig(currentShelf, "shelfList").includes(key),
    download: isOffline,
  };
  // A collection in the trash can only be restored or deleted for good. A book gets everything
  // except "dissolve", and in the trash it also loses "collection": 10 of the 11 actions outside
  // the trash, 9 inside.
  const isOffered = (action: BookAction) => {
    if (collection)
      return isDeleted ? action === "archive" || action === "trash" : ofCollection.includes(action);
    return action !== "dissolve" && !(isDeleted && action === "collection");
  };
  return BookDetailActionConfig.filter(({ key }) => isOffered(key)).map(({ key, anti, ...look }) => {
    const isOn = states[key] ?? false;
    const label = collection && key === "edit" ? "Edit collection" : look.label;
    // A pinned book gets "Unpin from top" with "arrow-down" from `anti`. If the action is off or
    // has no `anti`, the normal look is used, with the label that may have been changed for a
    // collection.
    return { key, isOn, ...((isOn && anti) || { ...look, label }) };
  });
}
