// "WiFi transfer": another device uploads books through a web page that this device serves. The page stores each book
// as `KEY.extension`, followed by a JSON manifest with its original name.

import { randomBytes } from "@noble/hashes/utils.js";
import { startTransferServer } from "@/device/network/transferServer";
import { files } from "@/device/storage/files";
import { supportedFormats } from "@/kit/library/supportedFormats";
import { listAt, textAt } from "@/kit/util/dig";
import { i18n } from "@/locales/i18n";
import type { TextKey } from "@/locales/textKey";
import { FolderUtil } from "../library/folderUtil";
import { emptyFolder, uploadFolder, webRoot } from "../localServer/websiteServer";

/** Different from the port of the reader's local server, which keeps running. */
const PORT = 3457;
/** Letters and digits for codes, without those that are easily confused. */
const CODE_CHARACTERS = "23456789ABCDEFGHJKLMNPQRSTUVWXYZ";

const pageTexts: readonly TextKey[] = [
  "WiFi transfer",
  "Enter the code that Veldo Reader shows",
  "Wrong code",
  "Confirm",
  "Import local books",
  "Drop books here to add them",
  "Unsupported format",
  "Upload failed",
  "After the upload is complete, please click the refresh button",
];

export interface Transfer {
  address: string;
  code: string;
}

/** Starts the server with a new code and an empty upload folder. It runs until `signal` is aborted. */
export async function startTransfer(signal: AbortSignal, onEnd: () => void): Promise<Transfer> {
  await FolderUtil.initLocalFolder();
  await emptyFolder(uploadFolder);
  const root = files.join(webRoot, "upload");
  const texts = Object.fromEntries(pageTexts.map((key) => [key, i18n.t(key)]));
  await files.write(files.join(root, "texts.json"), JSON.stringify({ texts, formats: supportedFormats }));
  const code = Array.from(randomBytes(8), (byte) => CODE_CHARACTERS[byte % CODE_CHARACTERS.length]).join("");
  const address = await startTransferServer(
    { root, port: PORT, code, extensions: supportedFormats },
    signal,
    onEnd,
  );
  return { address, code };
}

export interface UploadedBook {
  name: string;
  path: string;
}

/**
 * The uploaded books that a manifest lists and whose files exist, in the order of upload. Manifests are untrusted
 * input.
 */
export async function uploadedBooks(): Promise<UploadedBook[]> {
  const entries = (await files.info(uploadFolder)).exists ? await files.list(uploadFolder) : [];
  const stored = new Set(entries.map(({ name }) => name));
  const manifests = entries
    .filter(({ name }) => name.endsWith(".json"))
    .sort((a, b) => a.modified - b.modified);
  const read = (name: string) =>
    files
      .readText(files.join(uploadFolder, name))
      .then(JSON.parse)
      .catch(() => []);
  const listed = await Promise.all(manifests.map(({ name }) => read(name)));
  return listed
    .flatMap((manifest) => listAt(manifest))
    .flatMap((book) => {
      const file = `${textAt(book, "key")}.${textAt(book, "extension")}`;
      return stored.delete(file)
        ? [{ name: textAt(book, "name") || file, path: files.join(uploadFolder, file) }]
        : [];
    });
}
