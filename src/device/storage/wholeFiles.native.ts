// Files come whole or not at all. What is written stands in a folder of its own until it is complete.
//
// Neither phone system puts a file in another one's place in one step: the old one is deleted first. So a complete file
// gets a note of the place it is for, and the next start puts it there when the app ended in between.

import { Directory, File, Paths } from "expo-file-system";
import { entryAddress } from "./addresses.native";

const parts = new Directory(Paths.document, "parts");
const start = Date.now();
let count = 0;
/** The notes of files that could not be put in their places, by address. */
const unfinished = new Map<string, File>();

/** Lets `fill` write a file, and gives it its name when it is complete. */
export async function writeWhole(address: string, fill: (part: File) => void | Promise<void>): Promise<void> {
  const part = newPart();
  try {
    await fill(part);
  } catch (error) {
    if (part.exists) part.delete();
    throw error;
  }
  putInPlace(part, address, part);
}

/** Moves a complete file to an address, also where another one stands. */
export function putInPlace(whole: File, address: string, part?: File): void {
  const place = placeAt(address);
  if (place.exists) replace(whole, part ?? newPart(), place, address);
  else whole.moveSync(place);
  // An earlier file that could not be put there must not take this one's place at the next start.
  const older = unfinished.get(address);
  if (older?.exists) older.delete();
  unfinished.delete(address);
}

function replace(whole: File, part: File, place: File, address: string): void {
  const note = new File(`${part.uri}.for`);
  note.write(address);
  if (whole !== part) whole.moveSync(part);
  try {
    part.moveSync(place, { overwrite: true });
  } catch (error) {
    // The note stays: the part may be all that is left.
    unfinished.set(address, note);
    throw error;
  }
  note.delete();
}

function placeAt(address: string): File {
  const place = new File(entryAddress(address));
  // Not its `parentDirectory`, which loses the encoding of "[" and the like, and Android then refuses the address.
  new Directory(place, "..").create({ intermediates: true, idempotent: true });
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
  const kept = new Set<string>();
  for (const note of parts.list()) {
    if (!(note instanceof File) || !note.uri.endsWith(".for")) continue;
    const part = new File(note.uri.slice(0, -".for".length));
    const address = note.textSync();
    // An empty note was never finished, and the old file still stands.
    if (!address || !part.exists) continue;
    const { uri } = part;
    try {
      part.moveSync(placeAt(address), { overwrite: true });
    } catch (error) {
      // The app has to start all the same.
      console.error("A file could not be put in its place", error);
      unfinished.set(address, note);
      kept.add(note.uri).add(uri);
    }
  }
  for (const entry of parts.list()) if (!kept.has(entry.uri)) entry.delete();
}
