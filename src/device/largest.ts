// How much is taken into memory at once. More than this comes from a fault or from somebody who means harm, and would
// end the app: a few kilobytes can unpack to any size.

import { DeviceError } from "./deviceError";

/** Bytes of a file that is read whole. No text can be longer. */
export const LARGEST_FILE = 512 << 20;

/** Bytes of an answer that does not go to a file. The account server sends a whole table of records in one. */
const LARGEST_ANSWER = 128 << 20;

/** Bytes of a picture or a text that is taken out of an archive to be looked at. */
export const LARGEST_SHOWN = 256 << 20;

/** To be called while an answer arrives, with the bytes that are there. */
export function refuseFlood(length: number): void {
  if (length > LARGEST_ANSWER) throw tooLarge("The answer");
}

export const tooLarge = (what: string): DeviceError =>
  new DeviceError({ code: "tooLarge", message: `${what} is too large` });
