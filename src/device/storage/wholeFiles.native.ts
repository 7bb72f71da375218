// Files come whole or not at all. What is written stands in a folder of its own until it is complete.
//
// Neither phone system puts a file in another one's place in one step: the old one is deleted first. So a complete file
// gets a note of the place it is for, and the next start puts it there when the app ended in between.

import { Directory, File, Paths } from "expo-file-system";
import { ownAddress } from "./addresses.native";

const parts = new Directory(Paths.document, "parts");
const start = Date.now();
let count = 0;

/** Lets `fill` write a file, and gives it its name when it is complete. */
export async function writeWhole(address: string, fill: (part: File) => void | Promise<void>): Promise<void> {
  const part = newPart();
  try {
    await fill(part);
    putInPlace(part, address);
  } catch (error) {
    if (part.exists) part.delete();
    throw error;
  }
}

/** Moves a complete file to an address, also where another one stands. */
export function putInPlace(whole: File, address: string): void {
  const place = new File(ownAddress(address));
  place.parentDirectory.create({ intermediates: true, idempotent: true });
  if (!place.exists) {
    whole.moveSync(place);
    return;
  }
  const part = newPart();
  const note = new File(`${part.uri}.for`);
  note.write(address);
  whole.moveSync(part);
  part.moveSync(place, { overwrite: true });
  note.delete();
}

function newPart(): File {
  parts.create({ intermediates: true, idempotent: true });
  count += 1;
  return new File(parts, `${start}-${count}`);
}

/** At the start: puts what was complete in its place, and removes what was not. */
export function finishWrites(): void {
  if (!parts.exists) return;
  for (const note of parts.list()) {
    if (!(note instanceof File) || !note.uri.endsWith(".for")) continue;
    const part = new File(note.uri.slice(0, -".for".length));
    if (part.exists) part.moveSync(new File(ownAddress(note.textSync())), { overwrite: true });
  }
  parts.delete();
}
