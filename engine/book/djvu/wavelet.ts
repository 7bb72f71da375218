// From wavelet coefficients back to dots. Leaving out the finest steps gives a smaller picture in less time.

/** Where a block's coefficient lies: the bits of its number halve the block in turn, across and up. */
const spread = (bits: number) =>
  ((bits & 1) << 4) | ((bits & 4) << 1) | ((bits & 16) >> 2) | ((bits & 64) >> 5) | ((bits & 256) >> 8);
const columns = Uint8Array.from({ length: 1024 }, (_, i) => spread(i));
const rows = Uint8Array.from({ length: 1024 }, (_, i) => spread(i >> 1));

/** Rows from the bottom, in 64ths of a level. `width` and `height` are those after the reduction. */
export function dotsOf(
  { coefficients, known }: { coefficients: Int16Array; known: Uint16Array },
  { width, height }: { width: number; height: number },
  reduction: number,
): Int16Array {
  const dots = new Int16Array(width * height);
  const side = 32 / reduction;
  const across = Math.ceil(width / side);
  for (let bucket = 0; bucket < known.length; bucket++) {
    if (!known[bucket]) continue;
    const block = bucket >> 6;
    const first = (bucket & 63) * 16;
    for (let i = first; i < Math.min(first + 16, side * side); i++) {
      const x = (block % across) * side + (columns[i] ?? 0) / reduction;
      const y = Math.floor(block / across) * side + (rows[i] ?? 0) / reduction;
      if (x < width && y < height) dots[y * width + x] = coefficients[block * 1024 + i] ?? 0;
    }
  }
  for (let step = side / 2; step >= 1; step /= 2) {
    const [wide, high] = [Math.ceil(width / step), Math.ceil(height / step)];
    unfold(dots, 0, high, step * width, wide, step);
    // A few rows at a time, which stay in the processor's cache.
    for (let y = 0; y < high; y += 16)
      unfold(dots, y * step * width, wide, step, Math.min(16, high - y), step * width);
  }
  return dots;
}

/** One step of the transform along `lines` lines of `count` values. `along` and `aside` lead to the next of each. */
function unfold(dots: Int16Array, start: number, count: number, along: number, lines: number, aside: number) {
  const far = 3 * along;
  for (let k = 0; k < count; k += 2) {
    const [hasBefore, hasAfter, hasFarBefore, hasFarAfter] = [k > 0, k + 1 < count, k > 2, k + 3 < count];
    for (let at = start + k * along, end = at + lines * aside; at < end; at += aside) {
      const near = (hasBefore ? (dots[at - along] ?? 0) : 0) + (hasAfter ? (dots[at + along] ?? 0) : 0);
      const outer = (hasFarBefore ? (dots[at - far] ?? 0) : 0) + (hasFarAfter ? (dots[at + far] ?? 0) : 0);
      dots[at] = (dots[at] ?? 0) - ((9 * near - outer + 16) >> 5);
    }
  }
  for (let k = 1; k < count; k += 2) {
    const isInner = k > 2 && k + 3 < count;
    const next = k + 1 < count ? along : -along;
    for (let at = start + k * along, end = at + lines * aside; at < end; at += aside) {
      const near = (dots[at - along] ?? 0) + (dots[at + next] ?? 0);
      const guess = isInner
        ? (9 * near - (dots[at - far] ?? 0) - (dots[at + far] ?? 0) + 8) >> 4
        : (near + 1) >> 1;
      dots[at] = (dots[at] ?? 0) + guess;
    }
  }
}
