import { md5 } from "@noble/hashes/legacy.js";
import { bytesToHex } from "@noble/hashes/utils.js";
import { files } from "@/device/storage/files";
import type { Book } from "@/kit/records/records";
import { bookPath } from "./libraryFolders";

const SLICE = 1024;
const offsets = [0, ...Array.from({ length: 11 }, (_, power) => SLICE * 4 ** power)];

/**
 * Identifies a book's file for servers that sync reading progress: an MD5 of a few slices of the file, which is fast
 * for any size.
 */
export async function getBookPartialMd5(book: Book): Promise<string | null> {
  try {
    const path = bookPath(book);
    const { exists, size } = await files.info(path);
    if (!exists) return null;
    const digest = md5.create();
    for (const offset of offsets) {
      if (offset >= size) break;
      digest.update(await files.readBytes(path, offset, SLICE));
    }
    return bytesToHex(digest.digest());
  } catch (error) {
    console.error("getBookPartialMd5 error:", error);
    return null;
  }
}
