// The folders of one drive: files to tick, and folders to walk into or to take whole.

import { FlashList } from "@shopify/flash-list";
import { useState } from "react";
import { StyleSheet, View } from "react-native";
import { Button } from "@/components/base/Button";
import { ListRow } from "@/components/base/ListRow";
import { Tick } from "@/components/base/Tick";
import { useAsyncValue } from "@/components/base/useAsyncValue";
import { openConfirmSheet } from "@/components/sheets/sheetRequests";
import { useT } from "@/locales/i18n";
import { SourceNotice } from "../SourceNotice";
import { SourceScreen } from "../SourceScreen";
import { sizeText } from "../scannedBooks";
import {
  type DriveFile,
  importDriveFiles,
  importDriveFolder,
  listFolder,
  pathOf,
  reasonOf,
} from "./cloudImport";

/**
 * Walking into a folder only changes the path; the listing then follows from the source and the
 * path.
 */
export function DriveBrowser({ source, onClose }: { source: string; onClose: () => void }) {
  const t = useT();
  const [folder, setFolder] = useState("");
  // Keyed by the full path and kept while walking, so files from several folders can be imported
  // together.
  const [ticked, setTicked] = useState<ReadonlyMap<string, DriveFile>>(new Map());
  const [isBusy, setBusy] = useState(false);
  // Both outcomes carry the folder they belong to, and a failure becomes a value with its reason,
  // so it can be shown where the files would be.
  const answer = useAsyncValue(
    () =>
      listFolder(source, folder).then(
        (entries) => ({ folder, entries, failure: "" }),
        (error) => ({ folder, entries: [], failure: reasonOf(source, error) }),
      ),
    [source, folder],
  );
  // Right after a step into another folder, the answer at hand can still be the previous one. It
  // is ignored until the folders match, so old rows never appear under the new path.
  const listing = answer?.folder === folder ? answer : undefined;

  const toggle = (file: DriveFile) => {
    const next = new Map(ticked);
    // delete both tests and unticks; a file that was not ticked is added instead.
    if (!next.delete(pathOf(file))) next.set(pathOf(file), file);
    setTicked(next);
  };
  // Marks the screen as busy for the length of one import, which also disables the folders'
  // download buttons. finally lifts the mark after a failure too.
  const alone = async (work: () => Promise<unknown>) => {
    setBusy(true);
    await work().finally(() => setBusy(false));
  };
  // The ticks go only if the import reports success, so a failed one can be tried again.
  const importTicked = () =>
    alone(async () => (await importDriveFiles(source, [...ticked.values()])) && setTicked(new Map()));
  // The question is asked before the work begins, so the screen is not marked busy while it is
  // open.
  const importFolder = async (entry: DriveFile) => {
    if (await openConfirmSheet(`${t("Confirm importing folder")} ${entry.name}`, "confirmImportFolder"))
      await alone(() => importDriveFolder(source, entry));
  };
  // Cuts the path at its last slash: "/Books/Old" leads to "/Books", and that to the top. From the
  // top, the next step closes the browser.
  const goUp = () => (folder ? setFolder(folder.slice(0, folder.lastIndexOf("/"))) : onClose());

  // A folder has two targets: its row walks in, and the button beside it takes it whole. A file is
  // one checkbox row, and its size is left out when it is not above zero.
  const row = (entry: DriveFile) =>
    entry.type === "folder" ? (
      <View style={styles.line}>
        <ListRow
          icon="folder"
          label={entry.name}
          leadsOn
          onPress={() => setFolder(pathOf(entry))}
          style={styles.row}
        />
        <Button
          kind="icon"
          icon="download"
          label={`${t("Import")}: ${entry.name}`}
          disabled={isBusy}
          onPress={() => importFolder(entry)}
        />
      </View>
    ) : (
      <ListRow
        role="checkbox"
        aria-checked={ticked.has(pathOf(entry))}
        icon="file"
        label={entry.name}
        detail={entry.size > 0 ? sizeText(entry.size) : undefined}
        onPress={() => toggle(entry)}
      >
        <Tick isTicked={ticked.has(pathOf(entry))} />
      </ListRow>
    );

  // The key gives each folder a new list, which starts at the top. Item types keep folder rows and
  // file rows from being recycled into each other, and extraData redraws them when a tick or the
  // busy mark changes. Without entries the notice tells loading, a failure and an empty folder
  // apart.
  return (
    <SourceScreen
      title={t("From cloud storage")}
      subtitle="Import books from cloud storage"
      action={<Button label={`${t("Import")} (${ticked.size})`} isBusy={isBusy} onPress={importTicked} />}
      footer={<Button label={t("Back to parent")} icon="corner-left-up" onPress={goUp} />}
    >
      {listing?.entries.length ? (
        <FlashList
          key={folder}
          data={listing.entries}
          extraData={[ticked, isBusy]}
          keyExtractor={pathOf}
          getItemType={({ type }) => type}
          renderItem={({ item }) => row(item)}
        />
      ) : (
        <SourceNotice
          isEmpty={!listing?.failure}
          isWaiting={!listing}
          text={listing?.failure || t(listing ? "Empty" : "Loading files...")}
        />
      )}
    </SourceScreen>
  );
}

const styles = StyleSheet.create({
  line: { flexDirection: "row", alignItems: "center", paddingEnd: 9 },
  row: { flex: 1, paddingEnd: 4 },
});
