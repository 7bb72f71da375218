// The size of a picture in units of 1/96 inch, in which pages specify sections of it.
// This requires the picture's resolution.

import { imageSize } from "../../../src/kit/text/pictureHeader";
import type { Size } from "../../view/imageSize";

export function sizeOnPaper(bytes: Uint8Array): Size | null {
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.length);
  const head = new TextDecoder("latin1").decode(bytes.subarray(0, 4096));
  const scaled = (size: Size | null, across = 0, down = 0) =>
    size && { width: (size.width * 96) / (across || 96), height: (size.height * 96) / (down || 96) };
  const size = imageSize(bytes);
  try {
    const png = head.startsWith("PNG", 1) ? head.indexOf("pHYs") : -1;
    if (png > 0 && bytes[png + 12] === 1)
      return scaled(size, view.getUint32(png + 4) * 0.0254, view.getUint32(png + 8) * 0.0254);
    const unit = head.startsWith("JFIF", 6) ? [0, 1, 2.54][bytes[13] ?? 0] : 0;
    if (unit) return scaled(size, view.getUint16(14) * unit, view.getUint16(16) * unit);
    const exif = head.indexOf("Exif\0\0");
    if (size && exif < 0) return size;
    const tag = tiffTags(new DataView(bytes.buffer, bytes.byteOffset + (size ? exif + 6 : 0)));
    const perInch = tag(296) === 3 ? 2.54 : 1;
    const whole = size ?? { width: tag(256), height: tag(257) };
    return whole.width ? scaled(whole, tag(282) * perInch, tag(283) * perInch) : null;
  } catch {
    return size;
  }
}

/** The numbers in the first image file directory of a TIFF or of a JPEG's Exif data; 0 for missing tags. */
function tiffTags(view: DataView): (tag: number) => number {
  const isLittle = view.getUint8(0) === 0x49;
  const short = (at: number) => view.getUint16(at, isLittle);
  const long = (at: number) => view.getUint32(at, isLittle);
  return (tag) => {
    for (let at = long(4) + 2, left = short(long(4)); left > 0; left--, at += 12) {
      if (short(at) !== tag) continue;
      const isFraction = short(at + 2) === 5;
      if (isFraction) return long(long(at + 8)) / long(long(at + 8) + 4);
      return short(at + 2) === 3 ? short(at + 8) : long(at + 8);
    }
    return 0;
  };
}
