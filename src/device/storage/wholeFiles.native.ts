// Files come whole or not at all. What is written stands in a folder of its own until it is complete.
//
// Neither phone system puts a file in another one's place in one step: the old one is deleted first. So a complete file
// gets a note of the place it is for, and the next start puts it there when the app ended in between.

import { Directory, File, Paths } from "expo-file-system";
import { entryAddress } from "./addresses.native";

const parts = new Directory(Paths.document, "parts");
const start = Date.now();
let count = 0;

/** Lets `fill` write a file, and gives it its name when it is complete. */
export async function writeWhole(address: string, fill: (part: File) => void | Promise<void>): Promise<void> {
  const part = newPart();
  try {
    await fill(part);
  } catch (error) {
    if (part.exists) part.delete();
    throw error;
  }
  const place = placeAt(address);
  if (place.exists) replace(part, part, place, address);
  else part.moveSync(place);
}

/** Moves a complete file to an address, also where another one stands. */
export function putInPlace(whole: File, address: string): void {
  const place = placeAt(address);
  if (place.exists) replace(whole, newPart(), place, address);
  else whole.moveSync(place);
}

function replace(whole: File, part: File, place: File, address: string): void {
  const note = new File(`${part.uri}.for`);
  note.write(address);
  if (whole !== part) whole.moveSync(part);
  // When this fails, the note stays: the part may be all that is left.
  part.moveSync(place, { overwrite: true });
  note.delete();
}

function placeAt(address: string): File {
  const place = new File(entryAddress(address));
  place.parentDirectory.create({ intermediates: true, idempotent: true });
  return place;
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
    if (part.exists) part.moveSync(new File(entryAddress(note.textSync())), { overwrite: true });
  }
  parts.delete();
}
