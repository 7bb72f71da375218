// Fetches books from a drive that is being browsed, and hands them to the import.

import { type FoundFile, importFoundFiles } from "@/components/import/importSources";
import type { DriveFileInfo } from "@/kit/drives/driveClient";
import { i18n } from "@/locales/i18n";
import { explainFailure } from "@/services/explainFailure";
import { isNamedLikeBook } from "@/services/import/folderScan";
import { temporaryCopy } from "@/services/import/temporaryCopies";
import { showDownloadProgress } from "@/services/library/bookDownload";
import { sourceLabel } from "@/services/sync/sourceLabel";
import { SyncService } from "@/services/sync/syncService";
import { toast } from "@/services/toast";

export interface DriveFile extends DriveFileInfo {
  /** From the drive's root; each name has a "/" before it. */
  folder: string;
}

export const pathOf = ({ folder, name }: DriveFile): string => `${folder}/${name}`;

/** In the user's language. */
export const reasonOf = (source: string, error: unknown): string =>
  explainFailure(sourceLabel(source), error);

/** Folders first. Rejects when the drive could not be looked at. */
export async function listFolder(source: string, folder: string): Promise<DriveFile[]> {
  const drive = await SyncService.getPickerUtil(source);
  // The account server could not decrypt the credential; the reason has been shown.
  if (!drive.type) throw new Error("Connection failed");
  const list = () => drive.listFileInfos(folder);
  // Some drives remember their whole tree: who begins at the root again looks for what has come since.
  const entries = await (folder ? list() : drive.runBatch(list));
  return entries
    .map((entry) => ({ ...entry, folder }))
    .sort((a, b) => Number(a.type === "file") - Number(b.type === "file"));
}

/** One after the other; those that fail are named. Answers whether any has come. */
export async function importDriveFiles(source: string, chosen: readonly DriveFile[]): Promise<boolean> {
  const { t } = i18n;
  const id = "offline-book";
  const drive = await SyncService.getPickerUtil(source);
  const found: FoundFile[] = [];
  const failed: string[] = [];
  for (const [at, file] of chosen.entries()) {
    const tell = (part: number) =>
      toast.loading(
        `${t("Downloading", { progress: Math.round(part * 100) })} (${at + 1}/${chosen.length})`,
        { id },
      );
    const path = temporaryCopy(file.name.slice(file.name.lastIndexOf(".") + 1));
    tell(0);
    const progress = showDownloadProgress(source, "picker", file.size, tell);
    const hasCome = await drive.downloadTo(file, file.folder, path).finally(() => clearInterval(progress));
    if (hasCome) found.push({ name: file.name, locate: async () => path });
    else failed.push(file.name);
  }
  toast.dismiss(id);
  if (failed.length > 0)
    toast.error(
      `${t("Download failed")}: ${failed.slice(0, 5).join(", ")}${failed.length > 5 ? ` (+${failed.length - 5})` : ""}`,
      { duration: 8_000 },
    );
  if (chosen.length === 0) toast.error(t("No books found"));
  return importFoundFiles(found);
}

/** A link on a drive may lead back to where it lies. */
const DEEPEST = 30;

export async function importDriveFolder(source: string, folder: DriveFile): Promise<void> {
  const { t } = i18n;
  const id = "importFolder";
  const filesBelow = async (parent: DriveFile, depth: number): Promise<DriveFile[]> => {
    toast.loading(`${t("Scanning folder...")} ${parent.name}`, { id });
    const found = [];
    for (const entry of depth > DEEPEST ? [] : await listFolder(source, pathOf(parent))) {
      found.push(entry.type === "folder" ? await filesBelow(entry, depth + 1) : [entry]);
    }
    return found.flat();
  };
  const all = await filesBelow(folder, 0).catch(
    (error) => void toast.error(reasonOf(source, error), { id, duration: 6_000 }),
  );
  if (!all) return;
  const books = all.filter(({ name }) => isNamedLikeBook(name));
  if (books.length === 0)
    return void toast.error(t(all.length === 0 ? "This folder is empty" : "No supported books found"), {
      id,
    });
  toast.success(t("Scanning completed - Found {{count}} books", { count: books.length }), {
    id,
    duration: 2_000,
  });
  await importDriveFiles(source, books);
}
