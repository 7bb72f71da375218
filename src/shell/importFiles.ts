// Imports files that were opened with the app or shared with it, through the add-book sheet.

import { openAddBookSheet } from "@/components/import/importSources";
import { cacheDirectory, files } from "@/device/storage/files";
import { i18n } from "@/locales/i18n";
import type { TextKey } from "@/locales/textKey";
import { importProblem } from "@/services/import/bookImport";
import { getFileExtension, getParserRegex } from "@/services/import/importDetection";
import { folderOfCopy, removeTemporaryCopies } from "@/services/import/temporaryCopies";
import { toast } from "@/services/toast";
import type { AddBookConfig } from "@/stores/managerStore";
import { announceImport } from "@/stores/waitingImports";
import { prepareStorage } from "./startUp";

export const isFileAddress = (address: string): boolean => /^(content|file):\/\//.test(address);

export function importFiles(addresses: readonly string[]): Promise<void> {
  return announceImport(() => takeFiles(addresses));
}

async function takeFiles(addresses: readonly string[]): Promise<void> {
  // At the start the target folder may still be being cleared.
  await prepareStorage();
  const configs: AddBookConfig[] = [];
  for (const address of addresses) {
    let problem: TextKey = "Please keep the app running in the background and import again";
    const config = await takeFile(address).catch((error) => {
      console.error("Error processing file:", error);
      problem = importProblem(error, problem);
    });
    if (config) configs.push(config);
    else toast.error(i18n.t(problem));
  }
  openAddBookSheet(configs);
}

async function takeFile(address: string): Promise<AddBookConfig | null> {
  // Other apps can pass any address. The app's own files (settings, records, tokens) must not be moved away.
  if (files.isOwn(address)) return null;
  const source = await files.info(address);
  if (!source.exists || source.isFolder) return null;
  const folder = folderOfCopy();
  const bookName = await files.takeIn(address, folder);
  const copy = files.join(folder, bookName);
  const { md5 = "", size } = await files.info(copy, { md5: true });
  const path = await keepOnce(copy, bookName, md5);
  const extension = await getFileExtension(bookName, path, "");
  return { bookName, extension, md5, size, path, parserRegex: getParserRegex(extension) };
}

/**
 * If the same file was imported before, its copy is reused. A different file of the same name stays in its own folder.
 */
async function keepOnce(copy: string, name: string, md5: string): Promise<string> {
  const usual = files.join(cacheDirectory, "temp", name);
  const present = await files.info(usual, { md5: true });
  if (present.exists && present.md5 !== md5) return copy;
  if (!present.exists) await files.move(copy, usual);
  await removeTemporaryCopies([copy]);
  return usual;
}
