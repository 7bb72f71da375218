/*
 * Builds a grey PNG from its signature and three chunks, each with its length and a checksum over
 * type and data. A second function takes such a picture and changes only the size it declares.
 */
import { crc32, deflateSync } from "node:zlib";

/** A grey picture of this size. */
export function makePng(width: number, height: number): Uint8Array {
  const chunk = (type: string, data: Buffer) => {
    const body = Buffer.concat([Buffer.from(type), data]);
    const [length, sum] = [Buffer.alloc(4), Buffer.alloc(4)];
    length.writeUInt32BE(data.length);
    sum.writeUInt32BE(crc32(body));
    return Buffer.concat([length, body, sum]);
  };
  const header = Buffer.alloc(13);
  header.writeUInt32BE(width);
  header.writeUInt32BE(height, 4);
  header.writeUInt8(8, 8);
  // Each row starts with a filter byte of 0, hence the extra column; the other bytes are grey.
  const rows = deflateSync(
    Buffer.alloc((width + 1) * height, 0x80).map((byte, i) => (i % (width + 1) ? byte : 0)),
  );
  const signature = Buffer.from([0x89, 0x50, 0x4e, 0x47, 0x0d, 0x0a, 0x1a, 0x0a]);
  return Buffer.concat([
    signature,
    chunk("IHDR", header),
    chunk("IDAT", rows),
    chunk("IEND", Buffer.alloc(0)),
  ]);
}

/** Its head says what a picture of a few kilobytes can be. */
export function immensePng(): Uint8Array {
  const picture = makePng(300, 400);
  // The width is at byte 16, after the signature, length and type. The header's checksum is left
  // as it was.
  const view = new DataView(picture.buffer, picture.byteOffset);
  view.setUint32(16, 20_000);
  view.setUint32(20, 20_000);
  return picture;
}
