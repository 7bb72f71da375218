// The records (OfficeArt) in which the old Office formats store drawings and pictures.

import { unzlibSync } from "fflate";
import { allocate } from "../memory";

export interface ArtRecord {
  type: number;
  instance: number;
  isContainer: boolean;
  data: Uint8Array;
}

export function viewOf(bytes: Uint8Array): DataView {
  return new DataView(bytes.buffer, bytes.byteOffset, bytes.length);
}

/** Successive records in a byte array. The last one may be truncated. */
export function* recordsIn(bytes: Uint8Array): Generator<ArtRecord> {
  const view = viewOf(bytes);
  for (let at = 0; at + 8 <= bytes.length; ) {
    const head = view.getUint16(at, true);
    const end = at + 8 + view.getUint32(at + 4, true);
    yield {
      type: view.getUint16(at + 2, true),
      instance: head >> 4,
      isContainer: (head & 15) === 15,
      data: bytes.subarray(at + 8, end),
    };
    at = end;
  }
}

/** All records of a type at any depth. */
export function* findRecords(bytes: Uint8Array, type: number, depth = 0): Generator<ArtRecord> {
  for (const record of recordsIn(bytes)) {
    if (record.type === type) yield record;
    else if (record.isContainer && depth < 32) yield* findRecords(record.data, type, depth + 1);
  }
}

const storeEntry = 0xf007;
const metafiles = [0xf01a, 0xf01b, 0xf01c];

/**
 * The file in a picture record, or in an entry of the picture store. Such an entry either contains the
 * record or its offset in `elsewhere`.
 */
export function pictureOf({ type, instance, data }: ArtRecord, elsewhere?: Uint8Array): Uint8Array | null {
  if (type === storeEntry && data.length >= 36) {
    const own = data.subarray(36 + (data[33] ?? 0));
    const [record] = recordsIn(
      own.length ? own : (elsewhere?.subarray(viewOf(data).getUint32(28, true)) ?? own),
    );
    return record && record.type !== storeEntry ? pictureOf(record) : null;
  }
  if (type < 0xf018 || type > 0xf117) return null;
  const content = data.subarray(instance & 1 ? 32 : 16);
  if (!metafiles.includes(type)) return content.subarray(1);
  if (content[32] !== 0) return content.subarray(34);
  try {
    return unzlibSync(content.subarray(34), { out: allocate(viewOf(content).getUint32(0, true)) });
  } catch {
    return null;
  }
}
