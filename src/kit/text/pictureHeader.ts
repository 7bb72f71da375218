// What the header of a picture tells: its size, so that a page can be laid out before the picture is decoded, and how
// much work it makes. A few hundred bytes can hold a window for minutes.

interface Size {
  width: number;
  height: number;
}

export function imageSize(bytes: Uint8Array): Size | null {
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
  try {
    if (view.getUint32(0) === 0x89504e47) return { width: view.getUint32(16), height: view.getUint32(20) };
    if (view.getUint32(0) === 0x47494638) {
      return { width: view.getUint16(6, true), height: view.getUint16(8, true) };
    }
    if (view.getUint16(0) === 0xffd8) return jpegSize(view);
    if (view.getUint16(0) === 0x424d) return bmpSize(view);
    // The first part is short. In a drawing these bytes can be the name of its elements, and browsers would draw it.
    if (view.getUint32(4) === 0x66747970 && view.getUint32(0) < 65_536) return heifSize(view);
    if (view.getUint32(0) === 0x52494646 && view.getUint32(8) === 0x57454250) return webpSize(view);
  } catch {
    // The header is incomplete.
  }
  return null;
}

function jpegSize(view: DataView): Size | null {
  let turned = false;
  for (let at = 2; at < view.byteLength - 9; ) {
    if (view.getUint8(at) !== 0xff) return null;
    const marker = view.getUint8(at + 1);
    if (marker === 0xff) {
      at++;
      continue;
    }
    if (marker === 0xe1 && view.getUint32(at + 4) === 0x45786966) turned = isTurned(view, at + 10);
    // Decoders know that nothing belongs to these, and go on right behind them.
    if (marker <= 1 || (marker >= 0xd0 && marker <= 0xd7)) return null;
    const isFrame = marker >= 0xc0 && marker <= 0xcf && ![0xc4, 0xc8, 0xcc].includes(marker);
    if (isFrame) {
      const size = { width: view.getUint16(at + 7), height: view.getUint16(at + 5) };
      return turned ? { width: size.height, height: size.width } : size;
    }
    at += 2 + view.getUint16(at + 2);
  }
  return null;
}

/** Whether the Exif orientation turns the picture by 90 degrees. */
function isTurned(view: DataView, start: number): boolean {
  const little = view.getUint16(start) === 0x4949;
  const directory = start + view.getUint32(start + 4, little);
  const count = view.getUint16(directory, little);
  for (let i = 0; i < count; i++) {
    const entry = directory + 2 + i * 12;
    if (view.getUint16(entry, little) === 0x0112) return view.getUint16(entry + 8, little) >= 5;
  }
  return false;
}

/** AVIF and HEIC: the largest of the pictures in the file, since some are previews or tiles. */
function heifSize(view: DataView): Size | null {
  let largest: Size | null = null;
  for (let at = 8; at < view.byteLength - 16; at++) {
    if (view.getUint32(at) !== 0x69737065) continue;
    const size = { width: view.getUint32(at + 8), height: view.getUint32(at + 12) };
    if (!largest || size.width * size.height > largest.width * largest.height) largest = size;
  }
  return largest;
}

function webpSize(view: DataView): Size | null {
  const kind = view.getUint32(12);
  if (kind === 0x56503820) {
    return { width: view.getUint16(26, true) & 0x3fff, height: view.getUint16(28, true) & 0x3fff };
  }
  if (kind === 0x5650384c) {
    const bits = view.getUint32(21, true);
    return { width: (bits & 0x3fff) + 1, height: ((bits >> 14) & 0x3fff) + 1 };
  }
  if (kind === 0x56503858) {
    const read = (at: number) => view.getUint16(at, true) | (view.getUint8(at + 2) << 16);
    return { width: read(24) + 1, height: read(27) + 1 };
  }
  return null;
}

function bmpSize(view: DataView): Size {
  // The first version of the header has shorter fields.
  if (view.getUint32(14, true) === 12)
    return { width: view.getUint16(18, true), height: view.getUint16(20, true) };
  // The height is negative if the rows begin at the top.
  return { width: Math.abs(view.getInt32(18, true)), height: Math.abs(view.getInt32(22, true)) };
}

/** So many pixels of a cover, or of a comic's page, may be decoded where the app runs. The others are drawn anew first. */
export const lightCover = 10_000_000;
export const lightPage = 50_000_000;

/** A JPEG's passes over the whole picture, and the frames of animations. Honest ones have some dozens. */
const mostParts = 500;

/**
 * Whether a window can decode the picture without being held up: it is of a kind that is decoded beside the page's own
 * thread, and has few pixels. Takes the whole file.
 */
export function isLightPicture(bytes: Uint8Array, mostPixels: number): boolean {
  const size = imageSize(bytes);
  if (!size || size.width * size.height > mostPixels) return false;
  const [first, second] = bytes;
  if (first === 0x42) return false;
  if (first === 0xff && second === 0xd8) return count(bytes, [0xff, 0xda]) <= mostParts;
  // "moov" in AVIF files, which only animations have. Their frames can be larger than the header says.
  if (count(bytes, [0x6d, 0x6f, 0x6f, 0x76]) > 0) return false;
  const gif = first === 0x47 ? gifFrames(bytes) : [];
  // Browsers make room for a frame that is larger than the header says.
  const pixels = gif.reduce(
    (most, { width, height }) => Math.max(most, width * height),
    size.width * size.height,
  );
  // "fcTL" in PNG files, and "ANMF" in WebP files.
  const frames = gif.length + count(bytes, [0x66, 0x63, 0x54, 0x4c]) + count(bytes, [0x41, 0x4e, 0x4d, 0x46]);
  if (pixels > mostPixels || frames > mostParts) return false;
  // An animation is decoded all the time that it is on the screen, and the page's own thread waits for each frame.
  return frames < 2 || (pixels <= mostPixels / 5 && frames * pixels <= 10 * mostPixels);
}

function count(bytes: Uint8Array, mark: readonly [number, ...number[]]): number {
  let found = 0;
  for (let at = bytes.indexOf(mark[0]); at >= 0; at = bytes.indexOf(mark[0], at + 1))
    if (mark.every((byte, i) => bytes[at + i] === byte)) found++;
  return found;
}

/** How far each frame reaches. */
function gifFrames(bytes: Uint8Array): Size[] {
  const byte = (at: number) => bytes[at] ?? 0;
  const short = (at: number) => byte(at) | (byte(at + 1) << 8);
  const colors = (flags: number) => (flags & 0x80 ? 3 << ((flags & 7) + 1) : 0);
  const endOfBlocks = (start: number) => {
    let at = start;
    while (byte(at)) at += byte(at) + 1;
    return at + 1;
  };
  const frames: Size[] = [];
  for (let at = 13 + colors(byte(10)); ; ) {
    if (byte(at) === 0x21) at = endOfBlocks(at + 2);
    else if (byte(at) === 0x2c) {
      frames.push({ width: short(at + 1) + short(at + 5), height: short(at + 3) + short(at + 7) });
      at = endOfBlocks(at + 11 + colors(byte(at + 9)));
    } else return frames;
  }
}
