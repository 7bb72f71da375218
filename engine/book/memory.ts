// A browser sets a worker no limit of memory, so our decoders keep one themselves: wherever a number in
// the file decides how much is taken, they claim it here first. The count starts anew with each call of a
// worker; outside of one only the single claim is limited.

const limit = 400_000_000;
let claimed: number | undefined;

export function resetMemory(): void {
  claimed = 0;
}

export function claim(bytes: number): void {
  if (claimed !== undefined) claimed += bytes;
  if (!(bytes >= 0 && (claimed ?? bytes) <= limit)) throw new RangeError("The file asks for too much memory");
}

export function allocate(bytes: number): Uint8Array<ArrayBuffer> {
  claim(bytes);
  return new Uint8Array(bytes);
}
