// The actions of the tabs' "More" menus and of the "Add" button.

import { canScanStorage } from "@/device/storage/folders";
import { ConfigService } from "@/kit/settings/configService";
import { i18n } from "@/locales/i18n";
import type { TextKey } from "@/locales/textKey";
import { AppConfig } from "@/services/appConfig";
import { navigation } from "@/services/navigation";
import { toast } from "@/services/toast";
import { type SelectBookMode, useManagerStore } from "@/stores/managerStore";
import { createShelf, deleteShelf, renameShelf } from "@/stores/shelves";
import { startImport } from "../import/importSources";
import { closeSheet, openInputSheet, openListSheet } from "../sheets/sheetRequests";
import {
  DisplayBookConfig,
  DisplayNoteConfig,
  type DisplayRow,
  SortBookConfig,
  SortNoteConfig,
  type SortRow,
} from "./listSettings";

export interface MenuEntry {
  label: TextKey;
  run: () => void;
}

/**
 * The number at the end of each call is the height of the sheet that opens.
 */
export const bookMenu: readonly MenuEntry[] = [
  { label: "Book sorting", run: () => chooseOrder("bookSortCode", SortBookConfig, "Book sorting", 480) },
  { label: "Book view", run: () => chooseView("bookDisplayMode", DisplayBookConfig, "Book view", 280) },
  { label: "Multi-select", run: () => openBookSelection("multiSelect") },
];

export const noteMenu: readonly MenuEntry[] = [
  { label: "Note sorting", run: () => chooseOrder("noteSortCode", SortNoteConfig, "Note sorting", 250) },
  { label: "Note view", run: () => chooseView("noteDisplayMode", DisplayNoteConfig, "Note view", 200) },
];

/**
 * The sheet is closed here, after the shelf is created, because `askShelfName` leaves closing to
 * its callback.
 */
export function askForNewShelf(): void {
  askShelfName("Create shelf", "", (name) => {
    createShelf(name);
    closeSheet();
  });
}

const newShelf: MenuEntry = { label: "Create shelf", run: askForNewShelf };

export const emptyShelfMenu: readonly MenuEntry[] = [newShelf];

/**
 * Deleting and renaming apply to the store's `currentShelfName` and do nothing while it is empty.
 */
export const shelfMenu: readonly MenuEntry[] = [
  newShelf,
  { label: "Delete current shelf", run: () => confirmShelfDeletion() },
  { label: "Rename shelf", run: () => askNewShelfName() },
  { label: "Shelf sorting", run: () => navigation.push("/sort-shelf") },
  { label: "Add more books", run: () => openBookSelection("shelf") },
];

/**
 * `value` is what `startImport` receives. Entries with `needsAllFiles` are offered only where the
 * storage can be scanned and the channel is not "play-store".
 */
const bookSources: readonly { label: TextKey; value: string; needsAllFiles?: true }[] = [
  { label: "From local file", value: "local" },
  { label: "From local folder", value: "folder" },
  { label: "From cloud storage", value: "cloud" },
  { label: "From WiFi transfer", value: "wifi" },
  { label: "From OPDS", value: "opds" },
  { label: "Auto import folder", value: "auto-import", needsAllFiles: true },
  { label: "Scan local books", value: "scan", needsAllFiles: true },
];

/**
 * Without the two entries that need all files, five sources remain, hence the lower sheet for
 * "play-store". If the sheet gives no answer, no import starts.
 */
export async function chooseBookSource(): Promise<void> {
  const isRestricted = AppConfig.distributionChannel === "play-store";
  const answer = await openListSheet({
    title: i18n.t("Select book source"),
    list: bookSources.filter(({ needsAllFiles }) => !needsAllFiles || (canScanStorage && !isRestricted)),
    target: "selectBookSource",
    height: isRestricted ? 420 : 500,
  });
  if (answer) startImport(answer.value);
}

async function chooseOrder(
  setting: "bookSortCode" | "noteSortCode",
  rows: readonly SortRow[],
  title: TextKey,
  height: number,
): Promise<void> {
  const { sort, order } = useManagerStore.getState()[setting];
  // Compares the two fields, because the object in the store need not be the same one as in
  // `rows`.
  const isCurrent = ({ sortCode }: SortRow) => sortCode.sort === sort && sortCode.order === order;
  const chosen = await chooseRow(rows, isCurrent, title, setting, height);
  if (!chosen) return;
  // Saved before the store's fetch function is called, so that the store can pick up the new
  // choice. The sort code is an object and is saved as JSON, whereas `chooseView` saves its mode
  // as a plain string.
  ConfigService.setReaderConfig(setting, JSON.stringify(chosen.sortCode));
  const { fetchBookSortCode, fetchNoteSortCode } = useManagerStore.getState();
  if (setting === "bookSortCode") fetchBookSortCode();
  else fetchNoteSortCode();
}

async function chooseView(
  setting: "bookDisplayMode" | "noteDisplayMode",
  rows: readonly DisplayRow[],
  title: TextKey,
  height: number,
): Promise<void> {
  const current = useManagerStore.getState()[setting];
  const isCurrent = ({ displayMode }: DisplayRow) => displayMode === current;
  const chosen = await chooseRow(rows, isCurrent, title, setting, height);
  if (!chosen) return;
  ConfigService.setReaderConfig(setting, chosen.displayMode);
  const { fetchBookDisplayMode, fetchNoteDisplayMode } = useManagerStore.getState();
  if (setting === "bookDisplayMode") fetchBookDisplayMode();
  else fetchNoteDisplayMode();
}

/**
 * Shows the rows in a sheet and finds the chosen one again by its label, so labels must be unique
 * within `rows`. The label is the text key, not the translation: the answer "List view" leads back
 * to the row with the mode "list" in any language.
 */
async function chooseRow<Row extends { label: TextKey }>(
  rows: readonly Row[],
  isCurrent: (row: Row) => boolean,
  title: TextKey,
  target: string,
  height: number,
): Promise<Row | undefined> {
  const answer = await openListSheet({
    title: i18n.t(title),
    list: rows.map(({ label }) => ({ label, value: label })),
    target,
    defaultValue: rows.find(isCurrent)?.label ?? "",
    height,
  });
  // Without an answer the comparison is with undefined, which no label equals, so the callers get
  // undefined and change nothing.
  return rows.find((row) => row.label === answer?.value);
}

export function openBookSelection(mode: SelectBookMode): void {
  // Both values are set in one update, so the sheet does not appear with the mode of an earlier
  // selection.
  useManagerStore.setState({ selectBookMode: mode, currentSheet: "selectBookSheet" });
}

async function confirmShelfDeletion(): Promise<void> {
  // Read once, before the sheet opens: the shelf named in the title is the one deleted, even if
  // the current shelf changes in the meantime.
  const name = useManagerStore.getState().currentShelfName;
  if (!name) return;
  const answer = await openListSheet({
    title: i18n.t("Delete {{name}}", { name }),
    list: [
      { label: "Confirm deletion", value: "yes" },
      { label: "Cancel", value: "no" },
    ],
    target: "deleteShelf",
    height: 200,
  });
  // Only an explicit "yes" deletes; "no" and a missing answer both keep the shelf.
  if (answer?.value === "yes") deleteShelf(name);
}

function askNewShelfName(): void {
  const current = useManagerStore.getState().currentShelfName;
  if (!current) return;
  // If `renameShelf` refuses the name, the sheet is not closed, so the user can correct the input.
  askShelfName("Rename shelf", current, (name) => {
    if (renameShelf(current, name)) closeSheet();
    else toast.error(i18n.t("A shelf with this name already exists"), { id: "shelfName" });
  });
}

/**
 * Passes only a trimmed, non-empty name to `use`: " Travel " becomes "Travel", while a name of
 * spaces alone shows the error and leaves `use` uncalled. A missing field counts as empty.
 */
function askShelfName(title: TextKey, defaultValue: string, use: (name: string) => void): void {
  openInputSheet({
    title: i18n.t(title),
    height: 480,
    inputs: [
      { type: "input", key: "shelfName", placeholder: i18n.t("Please enter shelf name"), defaultValue },
    ],
    handleConfirm: ({ shelfName = "" }) => {
      const name = shelfName.trim();
      if (name) use(name);
      else toast.error(i18n.t("Shelf name cannot be empty"), { id: "shelfName" });
    },
  });
}
