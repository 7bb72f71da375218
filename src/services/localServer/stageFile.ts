// Puts a book's file where the reader engine can load it, for the import and for the reader.

import { type Lent, lendFile } from "@/device/network/localServer";
import { files } from "@/device/storage/files";
import { servedFolder } from "./websiteServer";

const LARGEST_COPY = 20_000_000;

interface BookFile {
  path: string;
  /** In bytes; 0 when that is not known. */
  size: number;
  /** Of the copy: the same for the same content only. */
  name: string;
}

/** Rejects when there is no such file. */
export async function stageFile(file: BookFile, serverUrl: string): Promise<Omit<Lent, "server">> {
  const { path, name } = file;
  const size = file.size || (await files.info(path)).size;
  // The engine reads only parts of a large one, and is quicker at its first page than a copy is made.
  if (size > LARGEST_COPY) return lendFile(path);
  // The copy stays for the run, so that the book opens quickly, also for the first time after its import. It gets its
  // name when it is whole: what is there can be used.
  const copy = files.join(servedFolder, name);
  if (!(await files.info(copy)).exists) await files.copy(path, copy);
  return { url: `${serverUrl}/dav/${encodeURIComponent(name)}` };
}
