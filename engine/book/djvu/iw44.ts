// The colour layers of a page (IW44): wavelet coefficients in blocks of 32 × 32, which are refined slice by slice.

import { dotsOf } from "./wavelet";
import { ZpDecoder } from "./zp";

export interface Layer {
  width: number;
  height: number;
  /** RGBA, with rows from top to bottom. */
  data: Uint8ClampedArray<ArrayBuffer>;
  /** How many pixels of the encoded layer, in each direction, correspond to one of these. */
  reduction: number;
}

const mostDots = 80_000_000;
/** The first bucket of each band. A bucket has 16 coefficients. */
const bandStarts = [0, 1, 2, 3, 4, 8, 12, 16, 32, 48, 64];
/**
 * Initial quantisation steps as powers of two: one for each coefficient of the first
 * band, then one for each other band.
 */
const lowSteps = [14, 15, 15, 16, 16, 16, 16, 16, 16, 16, 16, 16, 17, 17, 17, 17];
const bandSteps = [0, 17, 17, 18, 18, 18, 19, 18, 18, 19];
const contextOf = { block: 0, refine: 1, activate: 2, bucket: 18 };

/** Decodes the layer in these chunks; `reductionFor` returns the factor by which it may be reduced. */
export function decodeIw44(chunks: Uint8Array[], reductionFor: (width: number) => number): Layer {
  const [head] = chunks;
  if (!head || head.length < 9) throw new Error("The layer has no head");
  const view = new DataView(head.buffer, head.byteOffset);
  const [width, height] = [view.getUint16(4), view.getUint16(6)];
  if (!width || !height || width * height > mostDots) throw new Error("The layer has an impossible size");
  const hasDelay = view.getUint8(3) >= 2;
  const blocks = Math.ceil(width / 32) * Math.ceil(height / 32);
  const planes = Array.from({ length: view.getUint8(2) & 0x80 ? 1 : 3 }, () => new Plane(blocks));
  let colourDelay = hasDelay ? view.getUint8(8) & 0x7f : 0;
  try {
    for (const chunk of chunks) {
      const zp = new ZpDecoder(chunk.subarray(chunk !== head ? 2 : hasDelay ? 9 : 8));
      for (let slices = chunk[1] ?? 0; slices > 0; slices--) {
        for (const plane of planes.slice(0, colourDelay-- > 0 ? 1 : 3)) plane.readSlice(zp);
      }
    }
  } catch (error) {
    // Each slice only adds detail, so the slices before the damaged one already give a picture.
    console.warn("Damaged colour layer", error);
  }
  const reduction = 2 ** Math.max(0, Math.min(4, Math.floor(Math.log2(reductionFor(width)))));
  const sizeAt = (by: number) => ({ width: Math.ceil(width / by), height: Math.ceil(height / by) });
  // In most files, the chrominance has half the resolution of the luminance.
  const coarser = reduction === 1 && hasDelay && !(view.getUint8(8) & 0x80) ? 1 : 0;
  const [light = new Int16Array(), blue, red] = planes.map((plane, i) => {
    const by = i ? reduction << coarser : reduction;
    return dotsOf(plane, sizeAt(by), by);
  });
  const size = sizeAt(reduction);
  const data = new Uint8ClampedArray(size.width * size.height * 4).fill(255);
  for (let y = 0; y < size.height; y++) {
    const row = data.subarray(4 * size.width * (size.height - 1 - y));
    const lights = light.subarray(y * size.width, (y + 1) * size.width);
    const start = (y >> coarser) * sizeAt(reduction << coarser).width;
    if (blue && red) colourRow(row, lights, blue.subarray(start), red.subarray(start), coarser);
    else greyRow(row, lights);
  }
  return { ...size, reduction, data };
}

const level = (value: number) => Math.max(-128, Math.min(127, (value + 32) >> 6));

/** Grey layers store the amount of ink. */
function greyRow(row: Uint8ClampedArray, ink: Int16Array): void {
  for (let x = 0; x < ink.length; x++) {
    const grey = 127 - level(ink[x] ?? 0);
    row[4 * x] = grey;
    row[4 * x + 1] = grey;
    row[4 * x + 2] = grey;
  }
}

function colourRow(
  row: Uint8ClampedArray,
  light: Int16Array,
  blue: Int16Array,
  red: Int16Array,
  coarser: number,
): void {
  for (let x = 0; x < light.length; x++) {
    const grey = 128 + level(light[x] ?? 0);
    const b = level(blue[x >> coarser] ?? 0);
    const r = (3 * level(red[x >> coarser] ?? 0)) >> 1;
    row[4 * x] = grey + r;
    row[4 * x + 1] = grey - (b >> 2) - (r >> 1);
    row[4 * x + 2] = grey - (b >> 2) + 2 * b;
  }
}

/** One colour component. Its fields are not private for the same reason as the decoder's. */
class Plane {
  readonly coefficients: Int16Array;
  /** For each bucket, a bit for each coefficient that is not zero. */
  readonly known: Uint16Array;
  private readonly contexts = new Uint8Array(contextOf.bucket + 80);
  /** The quantisation steps of the current slice, by the position in a bucket. */
  private readonly steps = new Int32Array(16);
  private slice = 0;

  constructor(private readonly blocks: number) {
    this.coefficients = new Int16Array(blocks * 1024);
    this.known = new Uint16Array(blocks * 64);
  }

  readSlice(zp: ZpDecoder): void {
    const band = this.slice % 10;
    const round = Math.floor(this.slice++ / 10);
    let coded = 0;
    for (let i = 0; i < 16; i++) {
      const power = ((band ? bandSteps[band] : lowSteps[i]) ?? 0) - round;
      this.steps[i] = 1 << power;
      if (power >= 0 && power < 15) coded |= 1 << i;
    }
    if (coded) for (let block = 0; block < this.blocks; block++) this.readBand(zp, block, band, coded);
  }

  /** `coded` has a bit for each position in a bucket that this slice updates. */
  private readBand(zp: ZpDecoder, block: number, band: number, coded: number): void {
    const { known, contexts } = this;
    const first = block * 64 + (bandStarts[band] ?? 0);
    const count = block * 64 + (bandStarts[band + 1] ?? 0) - first;
    let active = 0;
    for (let i = 0; i < count; i++) active |= (known[first + i] ?? 0) & coded;
    if (count === 16 && !active && !zp.bit(contexts, contextOf.block)) return;
    let chosen = 0;
    for (let i = 0; i < count; i++) {
      if (!(coded & ~(known[first + i] ?? 0))) continue;
      // The four coefficients of the coarser band at the position of this bucket.
      const bucket = (first + i) & 63;
      const parents = band ? ((known[block * 64 + (bucket >> 2)] ?? 0) >> ((bucket & 3) * 4)) & 15 : 0;
      const context = contextOf.bucket + band * 8 + (active ? 4 : 0) + Math.min(3, countBits(parents));
      chosen |= zp.bit(contexts, context) << i;
    }
    if (!chosen && !active) return;
    for (let i = 0; i < count; i++) {
      before[i] = (known[first + i] ?? 0) & coded;
      if (chosen & (1 << i)) this.activate(zp, first + i, coded);
    }
    for (let i = 0; i < count; i++) this.refine(zp, first + i, before[i] ?? 0);
  }

  private activate(zp: ZpDecoder, bucket: number, coded: number): void {
    const known = this.known[bucket] ?? 0;
    const open = coded & ~known;
    const base = contextOf.activate + (known & coded ? 8 : 0);
    let expected = countBits(open);
    let found = 0;
    for (let i = 0; i < 16; i++) {
      if (!(open & (1 << i))) continue;
      if (zp.bit(this.contexts, base + Math.min(7, expected))) {
        const step = this.steps[i] ?? 0;
        const size = step + (step >> 1) - (step >> 3);
        this.coefficients[bucket * 16 + i] = zp.waveletBit() ? -size : size;
        found |= 1 << i;
        expected = 0;
      } else if (expected) expected--;
    }
    this.known[bucket] = known | found;
  }

  private refine(zp: ZpDecoder, bucket: number, places: number): void {
    for (let i = 0; places >> i; i++) {
      if (!(places & (1 << i))) continue;
      const step = this.steps[i] ?? 0;
      const value = this.coefficients[bucket * 16 + i] ?? 0;
      let size = Math.abs(value);
      const isFirst = size <= 3 * step;
      const grows = isFirst ? zp.bit(this.contexts, contextOf.refine) : zp.waveletBit();
      size += (isFirst ? step >> 2 : 0) + (step >> 1) - (grows ? 0 : step);
      this.coefficients[bucket * 16 + i] = value < 0 ? -size : size;
    }
  }
}

/** The state of a band's buckets before the slice. Allocated once for all blocks. */
const before = new Uint16Array(16);

function countBits(bits: number): number {
  let count = 0;
  for (let rest = bits; rest; rest &= rest - 1) count++;
  return count;
}
