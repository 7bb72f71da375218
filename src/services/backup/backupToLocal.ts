// Packs the library into a zip archive and hands it to the user. No secret gets into it.

import { isSharingAvailable, saveToFolder, shareFile } from "@/device/exchange/sharing";
import { archives, type PackedFile } from "@/device/storage/archives";
import { cacheDirectory, documentDirectory, type FolderEntry, files } from "@/device/storage/files";
import { databaseList } from "@/kit/records/databaseList";
import { i18n } from "@/locales/i18n";
import { BookUtil } from "../library/bookUtil";
import { bookFileName, entriesOf } from "../library/libraryFolders";
import { afterWrites, DatabaseService } from "../records/databaseService";
import { imageWithoutSecrets } from "../records/pluginRecords";
import { configPath, dumpConfig } from "../sync/syncDocuments";
import { toast } from "../toast";
import { backedUpFolders, runTask, withPercent } from "./backupTask";
import { textOfSettings } from "./settingsOfBackup";

const id = "backup";
const stagingFolder = files.join(cacheDirectory, "backup");
const staged = (name: string) => files.join(stagingFolder, name);

const ARCHIVE_NAME = "VeldoReader-Backup-";
const now = new Date();
/** The same for all backups until the app restarts, so that each one replaces the previous one in the cache. */
const archivePath = files.join(
  cacheDirectory,
  `${ARCHIVE_NAME}${now.getFullYear()}-${now.getMonth() + 1}-${now.getDate()}-${now.getTime()}.zip`,
);

/** Larger archives go directly to the share sheet, which does not need a second copy. */
const mostInFolder = 70 * 1024 * 1024;

export function backupToLocal(): Promise<boolean> {
  return runTask({ id, name: "backupToLocal", text: withPercent("Backup...", 0) }, async () => {
    if (!(await isSharingAvailable())) throw new Error("Sharing is not available on this device");
    await removeOldArchives();
    await writeBackup(archivePath, (percent) => toast.loading(withPercent("Backup...", percent), { id }));
    const outcome = await saveInFolder();
    if (outcome === "cancelled") return;
    if (outcome === "saved") await files.remove(archivePath);
    else {
      const options = { title: i18n.t("Save backup file"), mimeType: "application/zip", isKept: true };
      await shareFile(archivePath, options);
    }
    toast.success(i18n.t("Backup successfully"), { id });
    await tellOfMissingBooks();
  });
}

/** Books whose files are only in the data source. */
async function tellOfMissingBooks(): Promise<void> {
  const here = await BookUtil.getBookNameList();
  const books = await BookUtil.getBookList();
  const count = books.filter((book) => !here.has(bookFileName(book))).length;
  if (count === 0) return;
  const text =
    'The files of {{count}} out of {{total}} books are not on this device, so they are not in the backup. To include them, turn on "{{name}}" in the sync settings and create a new backup.';
  const values = { count, total: books.length, name: i18n.t("Auto download cloud books") };
  toast.plain(i18n.t(text, values), { id: "missingInBackup", duration: 12_000 });
}

/** Those of earlier starts. A browser may still be saving the last one, so it stays until the next backup. */
async function removeOldArchives(): Promise<void> {
  const names = (await entriesOf(cacheDirectory)).map(({ name }) => name);
  await files.removeAll(
    names.filter((name) => name.startsWith(ARCHIVE_NAME)).map((name) => files.join(cacheDirectory, name)),
  );
}

async function saveInFolder(): Promise<"saved" | "cancelled" | "unavailable"> {
  try {
    const { size = 0 } = await files.info(archivePath);
    if (!saveToFolder || size > mostInFolder) return "unavailable";
    toast.dismiss(id);
    return (await saveToFolder(archivePath)) ? "saved" : "cancelled";
  } catch (error) {
    console.error("saveToDirectory error:", error);
    return "unavailable";
  }
}

export async function writeBackup(to: string, report: (percent: number) => void): Promise<void> {
  await files.removeAll([stagingFolder, to]);
  try {
    await afterWrites(async () => {
      await files.write(staged("config.json"), await textOfSettings());
      await dumpConfig("sync");
      for (const table of databaseList) await DatabaseService.dumpDatabase(table, true);
    });
    report(5);
    const listed = await libraryFiles();
    const packed = [...(await stageConfig()), ...listed];
    report(10);
    try {
      await archives.pack(packed, to, ({ done, total }) => report(10 + (89 * done) / total));
    } catch (error) {
      // Books or covers may have changed meanwhile. The records must match the files, so the backup starts over.
      if (JSON.stringify(listed) === JSON.stringify(await libraryFiles())) throw error;
      return await writeBackup(to, report);
    }
    report(100);
  } finally {
    await files.remove(stagingFolder);
  }
}

/** Copies the database files, because the app may write them while the archive is packed. */
async function stageConfig(): Promise<PackedFile[]> {
  const listed = await files.list(files.join(documentDirectory, "config"));
  const images = listed.filter(({ name, isFolder }) => !isFolder && name.endsWith(".db"));
  // The plugins' database files may contain API keys.
  const harmless = images.map(({ name }) => name).filter((name) => !name.includes("plugins"));
  const copied = ["sync.json", ...harmless];
  for (const name of copied) await files.copy(configPath(name), staged(name));
  await files.write(staged("plugins.db"), await imageWithoutSecrets());
  return ["config.json", ...copied, "plugins.db"].map((name) => ({
    name: `config/${name}`,
    from: staged(name),
    compress: true,
  }));
}

/** Packed without a copy and without compression, because most books and all pictures are compressed already. */
async function libraryFiles(): Promise<(PackedFile & Pick<FolderEntry, "size" | "modified">)[]> {
  const packed = [];
  for (const folder of backedUpFolders) {
    const path = files.join(documentDirectory, folder);
    for (const { name, isFolder, size, modified } of await entriesOf(path)) {
      const from = files.join(path, name);
      if (!isFolder) packed.push({ name: `${folder}/${name}`, from, compress: false, size, modified });
    }
  }
  return packed;
}
