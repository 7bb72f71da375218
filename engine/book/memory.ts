// Limits the memory that a file can make its decoder allocate, since browsers set no limit for workers. Wherever a
// number in the file determines the size of an allocation, that size is claimed here first. In a worker, the sum is
// limited for each call; elsewhere, only each single claim.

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
