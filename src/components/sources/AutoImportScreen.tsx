// The folders that are watched for new books.

import { useEffect, useState } from "react";
import { ScrollView, StyleSheet } from "react-native";
import { Button } from "@/components/base/Button";
import { Text } from "@/components/base/Text";
import { openAddBookSheet } from "@/components/import/importSources";
import {
  hasManageExternalStoragePermission,
  requestManageExternalStoragePermission,
} from "@/device/system/permissions";
import {
  addAutoImportFolder,
  loadAutoImportFolders,
  removeAutoImportFolder,
} from "@/kit/library/autoImportFolders";
import { createKey } from "@/kit/records/recordKey";
import { i18n, useT } from "@/locales/i18n";
import { scanAllAutoImportFolders } from "@/services/import/folderScan";
import { toast } from "@/services/toast";
import { chooseFolder } from "../import/chooseFolder";
import { RemovableRow } from "./RemovableRow";
import { SourceNotice } from "./SourceNotice";
import { SourceScreen } from "./SourceScreen";

/**
 * Given to each toast here except the one about unreadable folders, which can appear in the same
 * scan as another.
 */
const id = "autoImport";

export function AutoImportScreen() {
  const t = useT();
  // The function is passed, not called, so storage is read for the first render only. Later
  // changes to the list are read back by add and remove.
  const [folders, setFolders] = useState(loadAutoImportFolders);
  const [isScanning, setScanning] = useState(false);
  // Asks once on opening, and only if the permission is not there yet. The screen does not wait
  // for the answer.
  useEffect(() => {
    void hasManageExternalStoragePermission().then((has) => has || requestManageExternalStoragePermission());
  }, []);

  // Reads the stored folders instead of the state, because add calls this from a render that still
  // holds the old list. After adding the very first folder, the state seen here would be empty and
  // the scan would stop with an error.
  const scan = async () => {
    if (loadAutoImportFolders().length === 0) return toast.error(t("No folders configured"), { id });
    setScanning(true);
    // It deals with its own failures, so the busy mark is taken off after a failed scan too.
    await scanAndImport();
    setScanning(false);
  };
  // Closing the chooser without a folder changes nothing. Otherwise the folder is stored first and
  // the list read back, and then all the configured folders are scanned, not just the new one.
  const add = async () => {
    const folder = await chooseFolder();
    if (!folder) return;
    // A folder that comes without a name is listed under the translated word "Folder".
    addAutoImportFolder({ id: createKey(), name: folder.name || t("Folder"), uri: folder.uri });
    setFolders(loadAutoImportFolders());
    toast.success(t("Added successfully"), { id });
    await scan();
  };
  // The list is read back from storage instead of being filtered here, so the rows show what was
  // really kept.
  const remove = (key: string) => {
    removeAutoImportFolder(key);
    setFolders(loadAutoImportFolders());
    toast.success(t("Removed successfully"), { id });
  };

  return (
    <SourceScreen
      title={t("Auto import folder")}
      subtitle="Auto scan and import books from configured folders"
      action={<Button label={t("Scan")} isBusy={isScanning} onPress={scan} />}
      footer={<Button kind="primary" icon="folder-plus" label={t("Add local folder")} onPress={add} />}
    >
      {folders.length > 0 ? (
        <ScrollView>
          {folders.map((folder) => (
            <RemovableRow
              key={folder.id}
              icon="folder"
              label={folder.name}
              onRemove={() => remove(folder.id)}
            />
          ))}
        </ScrollView>
      ) : (
        <SourceNotice
          isEmpty
          isWaiting={isScanning}
          text={t(isScanning ? "Scanning..." : "No auto-import folders configured")}
        >
          <Text style={styles.hint}>
            {t("Auto scan and import books when starting the app or when clicking Scan")}
          </Text>
        </SourceNotice>
      )}
    </SourceScreen>
  );
}

/**
 * Stands outside the component, so it takes its texts from i18n directly and not from the hook.
 * New books are not imported here but handed to the add-book sheet.
 */
async function scanAndImport(): Promise<void> {
  const { t } = i18n;
  try {
    const unreadable: string[] = [];
    // Folders that cannot be read are gathered by name, so they can be reported beside the books
    // found in the others.
    const found = await scanAllAutoImportFolders((name) => unreadable.push(name));
    // Names at most five folders, to keep the message short: of seven unreadable ones, the last
    // two are left out.
    if (unreadable.length > 0)
      toast.error(`${t("Failed to read folder")}: ${unreadable.slice(0, 5).join(", ")}`);
    // "All books already imported" is said only if nothing was found and no folder failed, since
    // an unread folder may still hold new books.
    if (found.length > 0) {
      toast.success(t("Found {{count}} new books", { count: found.length }), { id });
      openAddBookSheet(found);
    } else if (unreadable.length === 0) {
      toast.success(t("All books already imported"), { id });
    }
  } catch (error) {
    console.error("scanAndImport error", error);
    toast.error(t("Scan failed"), { id });
  }
}

const styles = StyleSheet.create({ hint: { textAlign: "center", opacity: 0.7 } });
