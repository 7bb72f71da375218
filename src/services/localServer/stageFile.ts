// Makes a book's file available to the reader engine through the local server, for importing and reading.

import { type Lent, lendFile } from "@/device/network/localServer";
import { files } from "@/device/storage/files";
import { servedFolder } from "./websiteServer";

const MAX_COPY_SIZE = 20_000_000;

interface BookFile {
  path: string;
  /** The file size in bytes; 0 if unknown. */
  size: number;
  /** The name of the served copy. It must be unique for the file's content, because existing copies are reused. */
  name: string;
}

/** Returns the URL of the file. Rejects if the file does not exist. */
export async function stageFile(file: BookFile, serverUrl: string): Promise<Omit<Lent, "server">> {
  const { path, name } = file;
  const size = file.size || (await files.info(path)).size;
  // Large files are served from where they are. The engine reads only parts of them, so copying would delay the first
  // page.
  if (size > MAX_COPY_SIZE) return lendFile(path);
  // The copy is kept until the next start, so that the book opens faster the next time, for example right after its
  // import. `files.copy` is atomic, so an existing copy is always complete.
  const copy = files.join(servedFolder, name);
  if (!(await files.info(copy)).exists) await files.copy(path, copy);
  return { url: `${serverUrl}/dav/${encodeURIComponent(name)}` };
}
