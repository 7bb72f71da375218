// Converts the first picture of a TIFF file to PNG.

import { zlibSync } from "fflate";
import { decode, decodeImage, toRGBA8 } from "utif2";

/** Larger pictures would not fit into a phone's memory. */
const mostDots = 50_000_000;

export function pngOfTiff(tiff: Uint8Array): Uint8Array<ArrayBuffer> {
  const bytes = tiff.slice().buffer;
  const [page] = decode(bytes);
  if (!page) throw new Error("A TIFF file without a picture");
  if (Number(page.t256) * Number(page.t257) > mostDots) throw new Error("The picture is too large");
  decodeImage(bytes, page);
  const { width, height } = page;
  const dots = toRGBA8(page);
  const line = width * 4;
  const lines = new Uint8Array((line + 1) * height);
  // Each line begins with the number of its filter: none.
  for (let y = 0; y < height; y++) lines.set(dots.subarray(y * line, (y + 1) * line), y * (line + 1) + 1);
  const head = new Uint8Array(13);
  new DataView(head.buffer).setUint32(0, width);
  new DataView(head.buffer).setUint32(4, height);
  // Eight bits for each of red, green, blue and opacity.
  head.set([8, 6], 8);
  const parts = [
    Uint8Array.of(0x89, 0x50, 0x4e, 0x47, 0x0d, 0x0a, 0x1a, 0x0a),
    chunk("IHDR", head),
    chunk("IDAT", zlibSync(lines, { level: 1 })),
    chunk("IEND", new Uint8Array()),
  ];
  const png = new Uint8Array(parts.reduce((sum, { length }) => sum + length, 0));
  let at = 0;
  for (const part of parts) {
    png.set(part, at);
    at += part.length;
  }
  return png;
}

function chunk(name: string, data: Uint8Array): Uint8Array {
  const bytes = new Uint8Array(data.length + 12);
  const view = new DataView(bytes.buffer);
  view.setUint32(0, data.length);
  for (let i = 0; i < 4; i++) bytes[4 + i] = name.charCodeAt(i);
  bytes.set(data, 8);
  view.setUint32(data.length + 8, checksum(bytes.subarray(4, data.length + 8)));
  return bytes;
}

const table = Uint32Array.from({ length: 256 }, (_, byte) => {
  let rest = byte;
  for (let bit = 0; bit < 8; bit++) rest = rest & 1 ? 0xedb88320 ^ (rest >>> 1) : rest >>> 1;
  return rest;
});

function checksum(bytes: Uint8Array): number {
  let sum = 0xffffffff;
  for (const byte of bytes) sum = (table[(sum ^ byte) & 0xff] ?? 0) ^ (sum >>> 8);
  return (sum ^ 0xffffffff) >>> 0;
}
