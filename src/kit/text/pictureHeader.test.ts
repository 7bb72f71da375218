/*
 * Builds tiny pictures of several formats and checks which of them count as light enough to decode
 * in the window. Most hold only the bytes that the header reader and the frame counter look at, so
 * they need not be decodable.
 */
import { expect, it } from "vitest";
import { makePng } from "../../../engine/test/makePng";
import { imageSize, isLightPicture } from "./pictureHeader";

const dot = Buffer.from("R0lGODlhAQABAIAAAAAAAP///ywAAAAAAQABAAACAUwAOw==", "base64");
const frame = dot.subarray(dot.indexOf(0x2c), -1);

/** Its header says one dot. */
function gifWithFrame(width: number, height: number): Buffer {
  // A copy, because `frame` is a view into `dot`: writing there would change the other cases.
  const picture = Buffer.from(dot);
  // The frame starts at dot.length - frame.length - 1, so this is its byte 5, the width; the
  // height follows at byte 7.
  picture.writeUInt16LE(width, dot.length - frame.length + 4);
  picture.writeUInt16LE(height, dot.length - frame.length + 6);
  return picture;
}

/**
 * Repeats the picture's own last frame, with its changed size, and leaves out the closing byte:
 * the frame reader takes the end of the data as a stop.
 */
const manyFrames = (gif: Buffer, frames: number) =>
  Buffer.concat([gif.subarray(0, -1), ...Array(frames - 1).fill(gif.subarray(-1 - frame.length, -1))]);

/** Only the marks of its frames matter. */
const animatedPng = (side: number, frames: number) =>
  Buffer.concat([makePng(side, side), Buffer.from("fcTL".repeat(frames))]);

/** The same, without a picture. */
function animatedWebp(side: number, frames: number): Uint8Array {
  const head = Buffer.from(`RIFF    WEBPVP8X${"\0".repeat(14)}${"ANMF".repeat(frames)}`);
  // WebP stores each side less one, in three bytes: 100 is written as 99.
  head.writeUIntLE(side - 1, 24, 3);
  head.writeUIntLE(side - 1, 27, 3);
  return head;
}

/**
 * Without the zeros at the end, "ispe" at byte 16 of 32 would lie beyond the search, which stops
 * 16 bytes before the end.
 */
const avif = (...boxes: string[]) =>
  Buffer.from(`\0\0\0\x10ftypavif${boxes.join("")}ispe\0\0\0\0\0\0\0\x09\0\0\0\x09${"\0".repeat(20)}`);

/**
 * The height comes before the width, and the length of 8 includes its own two bytes.
 */
const sizeOfJpeg = (width: number, height: number) => [
  0xff,
  0xc0,
  0,
  8,
  8,
  height >> 8,
  height & 255,
  width >> 8,
  width & 255,
  0,
];
const scan = [0xff, 0xda, 0, 2, 1];
const jpeg = (...parts: number[][]) => Uint8Array.from([0xff, 0xd8, ...parts.flat(), 0xff, 0xd9]);

function bmp(width: number, height: number): Uint8Array {
  const picture = Buffer.alloc(149);
  picture.write("BM");
  picture.writeUInt32LE(40, 14);
  picture.writeInt32LE(width, 18);
  picture.writeInt32LE(height, 22);
  return picture;
}

/** In UTF-16 the name of its elements begins with "ftyp", and a comment tells a size. */
function drawingLikeAvif(): Uint8Array {
  const [mark, size] = [
    "\ufeff<\u7466\u7079:svg><!--",
    "\u6920\u7073\u4165\u4141\u0041\u0100\u0020\u0100\u0020",
  ];
  return Buffer.from(`${mark}${size}--></\u7466\u7079:svg>`, "utf16le");
}

// In the two JPEGs that hide their size, whoever reads 0xffc0 as a length jumps from byte 2 to 2 +
// 2 + 0xffc0 = 0xffc4, exactly where the harmless 300 by 400 header starts. A decoder meets the
// other header first.
it.each([
  ["a PNG", makePng(30, 40), true],
  ["a PNG with too many pixels", makePng(1001, 1000), false],
  ["a small animated PNG", animatedPng(100, 20), true],
  ["an animated PNG whose few frames are large", animatedPng(900, 20), false],
  ["a GIF", dot, true],
  ["an animation", Buffer.concat([dot.subarray(0, -1), frame, frame]), true],
  ["an endless animation", Buffer.concat([dot.subarray(0, -1), ...Array(1000).fill(frame)]), false],
  ["a GIF whose frame is larger than its header says", gifWithFrame(5000, 5000), false],
  ["a GIF whose few frames are large", manyFrames(gifWithFrame(900, 900), 20), false],
  ["two frames that are as large as a picture may be", manyFrames(gifWithFrame(900, 900), 2), false],
  ["a small animated WebP", animatedWebp(100, 20), true],
  ["an animated WebP whose few frames are large", animatedWebp(900, 20), false],
  ["an AVIF", avif("meta"), true],
  ["an animated AVIF, whose frames can be larger than it says", avif("meta", "moov"), false],
  ["a JPEG", jpeg(sizeOfJpeg(300, 400), scan), true],
  ["a JPEG with a thousand passes", jpeg(sizeOfJpeg(300, 400), ...Array(1000).fill(scan)), false],
  [
    "a JPEG that hides its size from whoever skips a length that is none",
    jpeg([0xff, 0x01], [0xff, 0xc0, ...Array(0xffbe).fill(0)], sizeOfJpeg(300, 400), scan),
    false,
  ],
  [
    "a JPEG that does so behind a zero",
    jpeg([0xff, 0x00], [0xff, 0xc0, ...Array(0xffbe).fill(0)], sizeOfJpeg(300, 400), scan),
    false,
  ],
  ["a BMP, which is decoded by the page itself", bmp(30, 40), false],
  ["a drawing", new TextEncoder().encode('<svg xmlns="http://www.w3.org/2000/svg"/>'), false],
  ["a drawing that passes for an AVIF", drawingLikeAvif(), false],
  ["nothing", new Uint8Array(), false],
])("knows whether %s can be shown without holding up the window", (_name, picture, isLight) => {
  // With this limit a frame of an animation may have 200,000 pixels: 100 × 100 passes, 900 × 900
  // fails even with two frames.
  expect(isLightPicture(picture, 1_000_000)).toBe(isLight);
});

it("reads the size of a BMP whose rows begin at the top", () => {
  expect(imageSize(bmp(300, -400))).toEqual({ width: 300, height: 400 });
});
