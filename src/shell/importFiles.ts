// Files that come from outside (opened with the app, or sent to it by a link) go to the add-book sheet.

import { openAddBookSheet } from "@/components/import/importSources";
import { cacheDirectory, type FileInfo, files } from "@/device/storage/files";
import { createKey } from "@/kit/records/recordKey";
import { i18n } from "@/locales/i18n";
import { importProblem } from "@/services/import/bookImport";
import { getFileExtension, getParserRegex } from "@/services/import/importDetection";
import { toast } from "@/services/toast";
import type { AddBookConfig } from "@/stores/managerStore";
import { announceImport } from "@/stores/waitingImports";
import { prepareStorage } from "./startUp";

export const isFileAddress = (address: string): boolean => /^(content|file):\/\//.test(address);

export function importFiles(addresses: readonly string[]): Promise<void> {
  return announceImport(() => takeFiles(addresses));
}

async function takeFiles(addresses: readonly string[]): Promise<void> {
  // The start may still be emptying the folder that the files go to.
  await prepareStorage();
  const configs: AddBookConfig[] = [];
  for (const address of addresses) {
    let problem = "Please keep the app running in the background and import again";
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
  // Other apps and pages can name any file; settings, records and tokens are not theirs to move.
  if (files.isOwn(address)) return null;
  const bookName = await files.nameOf(address);
  const source = await files.info(address, { md5: true });
  if (!source.exists || source.isFolder || !bookName) return null;
  const path = await copyToTemp(address, bookName, source);
  const extension = await getFileExtension(bookName, path, "");
  return {
    bookName,
    extension,
    md5: source.md5 ?? "",
    size: source.size,
    path,
    parserRegex: getParserRegex(extension),
  };
}

/** The same file may be there already; another one of its name gets a folder of its own. */
async function copyToTemp(address: string, name: string, source: FileInfo): Promise<string> {
  const usual = files.join(cacheDirectory, "temp", name);
  const present = await files.info(usual, { md5: true });
  if (present.exists && present.size === source.size && present.md5 === source.md5) return usual;
  const target = present.exists ? files.join(cacheDirectory, "temp", createKey(), name) : usual;
  await files.copy(address, target);
  return target;
}
