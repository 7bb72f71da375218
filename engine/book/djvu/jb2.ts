// The bitonal layer of a page (JB2): a dictionary of shapes, mostly characters, and their positions on the page.

import { ZpDecoder } from "./zp";

/** One byte for each pixel, with rows from top to bottom. */
export interface Shape {
  width: number;
  height: number;
  /**
   * One for ink and zero for white; the pixel in column x of row y is at y * width + x.
   */
  dots: Uint8Array;
}

/** Counted from the page's upper left corner. */
export interface Stamp {
  shape: Shape;
  left: number;
  top: number;
}

const largest = 262_142;
/**
 * A budget for all shapes that one reader decodes together, not a limit for each.
 */
const mostDots = 400_000_000;
const mostRecords = 2_000_000;
/**
 * Types 1 to 6, absent here, each bring a new or refined shape.
 */
const record = { start: 0, copy: 7, loose: 8, sharedOrReset: 9, comment: 10, end: 11 };

type Field =
  | "record"
  | "pageSize"
  | "match"
  | "width"
  | "height"
  | "widthChange"
  | "heightChange"
  | "column"
  | "row"
  | "nextColumn"
  | "nextRow"
  | "lineColumn"
  | "lineRow"
  | "commentLength"
  | "commentByte"
  | "sharedCount";

/** Decodes the layer of a page, or a dictionary shared by several pages, which has shapes but no positions. */
export function decodeJb2(bytes: Uint8Array, shared: Shape[]): { library: Shape[]; stamps: Stamp[] } {
  const zp = new ZpDecoder(bytes);
  const shapes = new ShapeReader(zp);
  const flags = new Uint8Array(2);
  const stamps: Stamp[] = [];
  // A reset record replaces this reader, so the helpers below must look the variable up at each
  // call.
  let number = numberReader(zp);
  let library: Shape[] = [];
  let type = number("record", 0, record.end);
  if (type === record.sharedOrReset) {
    const count = number("sharedCount", 0, largest);
    if (count > shared.length) throw new Error("The shared shapes are missing");
    // A copy, because new shapes are pushed to it while the caller caches the shared array for
    // other pages.
    library = shared.slice(0, count);
    type = number("record", 0, record.end);
  }
  if (type !== record.start) throw new Error("The layer has no start");
  const pageWidth = number("pageSize", 0, largest);
  const pageHeight = number("pageSize", 0, largest);
  // The value is unused, but the bit must be read to keep the decoder in step.
  zp.bit(flags, 0);

  // The format counts from 1, and rows from the bottom.
  const line = { left: 0, bottom: pageHeight, right: 0, bottoms: [pageHeight, pageHeight, pageHeight] };
  const signed = (field: Field) => number(field, -largest - 1, largest);
  const stamp = (shape: Shape, left: number, top: number) =>
    stamps.push({ shape, left: left - 1, top: pageHeight - top });
  const stampInLine = (shape: Shape) => {
    // The first shape of a line is placed by its upper edge, relative to the bottom of the
    // previous line's first shape: from 1000, an offset of -100 and a height of 30 give the bottom
    // 871 and the top row 900. Later shapes are placed by their bottoms, relative to the median of
    // the last three, so that a single low or high shape doesn't shift the next one.
    const startsLine = zp.bit(flags, 1);
    const left = startsLine ? line.left + signed("lineColumn") : line.right + signed("nextColumn");
    const bottom = startsLine
      ? line.bottom + signed("lineRow") - shape.height + 1
      : median(line.bottoms) + signed("nextRow");
    if (startsLine) Object.assign(line, { left, bottom, bottoms: [bottom, bottom, bottom] });
    else line.bottoms = [...line.bottoms.slice(1), bottom];
    // The last column covered, so an offset of 1 puts the next shape directly beside this one.
    line.right = left + shape.width - 1;
    stamp(shape, left, bottom + shape.height - 1);
  };
  const fresh = () => shapes.fresh(number("width", 0, largest), number("height", 0, largest));
  const match = () => {
    // With an empty library the upper bound is -1: the reader returns 0 without reading a bit, and
    // the check below throws.
    const shape = library[number("match", 0, library.length - 1)];
    if (!shape) throw new Error("A shape is missing");
    return shape;
  };
  const refined = (model: Shape) =>
    shapes.refined(model, model.width + signed("widthChange"), model.height + signed("heightChange"));

  for (let count = 0; count < mostRecords; count++) {
    type = number("record", 0, record.end);
    if (type === record.end || type === record.start) break;
    if (type === record.copy) stampInLine(match());
    else if (type === record.loose)
      stamp(fresh(), number("column", 1, pageWidth), number("row", 1, pageHeight));
    else if (type === record.sharedOrReset) number = numberReader(zp);
    else if (type === record.comment) {
      for (let left = number("commentLength", 0, largest); left > 0; left--) number("commentByte", 0, 255);
    } else {
      // There are three record types for new shapes and three for refined ones: for page and
      // dictionary, dictionary only, page only.
      const shape = type <= 3 ? fresh() : refined(match());
      if (type % 3 !== 2) stampInLine(shape);
      // Only the library's shape loses its white margins; the stamp above needs them, as its
      // position refers to the whole bitmap. An entirely white shape still takes an entry, so that
      // later match numbers stay right.
      if (type % 3 !== 0) library.push(trimmed(shape));
    }
  }
  return { library, stamps };
}

function median([a = 0, b = 0, c = 0]: number[]): number {
  return a + b + c - Math.max(a, b, c) - Math.min(a, b, c);
}

interface Question {
  context: Uint8Array;
  next: (Question | undefined)[];
}

/** Numbers are coded as a series of comparisons. In each field, every comparison has a context of its own. */
function numberReader(zp: ZpDecoder): (field: Field, low: number, high: number) => number {
  const newQuestion = (): Question => ({ context: new Uint8Array(1), next: [undefined, undefined] });
  const roots: Partial<Record<Field, Question>> = {};
  return (field, least, most) => {
    let question = roots[field] ?? newQuestion();
    roots[field] = question;
    let low = least;
    let high = most;
    // An answer that the bounds already settle reads no bit but still moves down the tree, so each
    // series of answers leads to the same context whatever the bounds.
    const reaches = (bound: number) => {
      const answer = low >= bound ? 1 : high < bound ? 0 : zp.bit(question.context, 0);
      const next = question.next[answer] ?? newQuestion();
      question.next[answer] = next;
      question = next;
      return answer;
    };
    const isNegative = !reaches(0);
    // Negative numbers are mirrored, so that -1 becomes 0 and -3 becomes 2, and their bounds swap
    // places.
    if (isNegative) [low, high] = [-high - 1, -low - 1];
    let range = 1;
    // Doubles the range until the value is below 2 * range - 1, then halves it to add the rest.
    // For 12, the bounds 1, 3 and 7 are reached but 15 is not; from 7, the steps 4, 2 and 1 give
    // 11, 11 and 12.
    while (reaches(2 * range - 1)) range *= 2;
    let value = range - 1;
    for (range >>= 1; range; range >>= 1) if (reaches(value + range)) value += range;
    return isNegative ? -value - 1 : value;
  };
}

/** Each pixel is coded in the context of its neighbours, which are kept as bit windows that slide along the rows. */
class ShapeReader {
  readonly #direct = new Uint8Array(1024);
  readonly #refining = new Uint8Array(2048);
  #room = mostDots;

  constructor(readonly zp: ZpDecoder) {}

  #blank(width: number, height: number): Shape {
    // Checked before allocating. Refinement can ask for a negative size, since its changes are
    // signed.
    this.#room -= width * height;
    if (width < 0 || height < 0 || this.#room < 0) throw new Error("A shape has an impossible size");
    return { width, height, dots: new Uint8Array(width * height) };
  }

  fresh(width: number, height: number): Shape {
    const shape = this.#blank(width, height);
    const { zp } = this;
    const contexts = this.#direct;
    // The spare cells are never written, so neighbours beyond the right edge read as white.
    let [far, near, row] = [new Uint8Array(width + 3), new Uint8Array(width + 3), new Uint8Array(width + 3)];
    for (let y = 0; y < height; y++) {
      let context = ((far[0] ?? 0) << 7) | ((near[0] ?? 0) << 3) | ((near[1] ?? 0) << 2);
      let dot = 0;
      for (let x = 0; x < width; x++) {
        // From the high bit down: three pixels two rows up (x - 1 to x + 1), five in the row above
        // (x - 2 to x + 2) and the two just decoded. The mask clears the places of the three
        // incoming pixels.
        context = ((context << 1) & 0x37a) | ((far[x + 1] ?? 0) << 7) | ((near[x + 2] ?? 0) << 2) | dot;
        dot = zp.bit(contexts, context);
        row[x] = dot;
      }
      shape.dots.set(row.subarray(0, width), y * width);
      [far, near, row] = [near, row, far];
    }
    return shape;
  }

  refined(model: Shape, width: number, height: number): Shape {
    const shape = this.#blank(width, height);
    const { zp } = this;
    const { dots } = shape;
    const contexts = this.#refining;
    const stride = width + 2;
    // The reference shape, centred on the new one, with a margin of one pixel.
    const under = cut(
      model,
      ((model.width + 1) >> 1) - ((width + 1) >> 1) - 1,
      (model.height >> 1) - (height >> 1) - 1,
      stride,
      height + 2,
    ).dots;
    for (let y = 0; y < height; y++) {
      const above = (y - 1) * width;
      const level = (y + 1) * stride;
      const below = level + stride;
      let context = y ? (dots[above] ?? 0) << 8 : 0;
      context |= ((under[level] ?? 0) << 4) | ((under[level + 1] ?? 0) << 3);
      context |= ((under[below] ?? 0) << 1) | (under[below + 1] ?? 0);
      let dot = 0;
      for (let x = 0; x < width; x++) {
        // From the high bit down: three pixels of the row above, the one just decoded, then seven
        // of the reference: one above, three level and three below. Without the check of x + 1,
        // the last column would take the current row's first pixel as its upper right neighbour.
        context =
          ((context << 1) & 0x636) |
          (y && x + 1 < width ? (dots[above + x + 1] ?? 0) << 8 : 0) |
          (dot << 7) |
          ((under[level - stride + x + 1] ?? 0) << 6) |
          ((under[level + x + 2] ?? 0) << 3) |
          (under[below + x + 2] ?? 0);
        dot = zp.bit(contexts, context);
        dots[y * width + x] = dot;
      }
    }
    return shape;
  }
}

/** A section of a shape; pixels outside the shape are white. */
function cut(shape: Shape, left: number, top: number, width: number, height: number): Shape {
  const dots = new Uint8Array(width * height);
  const end = Math.min(width, shape.width - left);
  for (let y = Math.max(0, -top); y < Math.min(height, shape.height - top); y++) {
    const from = (y + top) * shape.width + left;
    for (let x = Math.max(0, -left); x < end; x++) dots[y * width + x] = shape.dots[from + x] ?? 0;
  }
  return { width, height, dots };
}

function trimmed(shape: Shape): Shape {
  const { width, height, dots } = shape;
  const first = dots.indexOf(1);
  // Without a dot to stop them, the searches for the edges below would never end.
  if (first < 0) return cut(shape, 0, 0, 0, 0);
  const top = Math.floor(first / width);
  const bottom = Math.floor(dots.lastIndexOf(1) / width);
  const isWhite = (x: number) => {
    for (let y = top; y <= bottom; y++) if (dots[y * width + x]) return false;
    return true;
  };
  let left = 0;
  let right = width - 1;
  while (isWhite(left)) left++;
  while (isWhite(right)) right--;
  // A tight shape is returned itself, so the library and a stamp may share its dots.
  const isTight = right - left + 1 === width && bottom - top + 1 === height;
  return isTight ? shape : cut(shape, left, top, right - left + 1, bottom - top + 1);
}
