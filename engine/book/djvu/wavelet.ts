// The inverse wavelet transform. Omitting the finest levels gives a smaller picture in less time.

/**
 * The position of a coefficient in its block: the bits of its index alternately select a
 * column and a row, from coarse to fine.
 */
const spread = (bits: number) =>
  ((bits & 1) << 4) | ((bits & 4) << 1) | ((bits & 16) >> 2) | ((bits & 64) >> 5) | ((bits & 256) >> 8);
const columns = Uint8Array.from({ length: 1024 }, (_, i) => spread(i));
const rows = Uint8Array.from({ length: 1024 }, (_, i) => spread(i >> 1));

/** Pixels with rows from the bottom, in 64ths of a level. `width` and `height` are those after the reduction. */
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
  const nothing = new Int16Array(width);
  for (let step = side / 2; step >= 1; step /= 2) {
    const lines = Array.from({ length: Math.ceil(height / step) }, (_, y) =>
      dots.subarray(y * step * width, (y * step + 1) * width),
    );
    unfoldDown(lines, nothing, step);
    for (const line of lines) unfoldAcross(line, step);
  }
  return dots;
}

// Each lifting step corrects every second value by its four neighbours and then predicts the others from theirs. The
// horizontal and the vertical pass do the same, but each reads the memory in its order.

function unfoldDown(lines: Int16Array[], nothing: Int16Array, step: number): void {
  const around = (k: number) => [0, -1, 1, -3, 3].map((distance) => lines[k + distance]);
  for (let k = 0; k < lines.length; k += 2) {
    const [line = nothing, a = nothing, b = nothing, c = nothing, d = nothing] = around(k);
    for (let x = 0; x < line.length; x += step)
      line[x] = (line[x] ?? 0) - ((9 * ((a[x] ?? 0) + (b[x] ?? 0)) - (c[x] ?? 0) - (d[x] ?? 0) + 16) >> 5);
  }
  for (let k = 1; k < lines.length; k += 2) {
    const [line = nothing, a = nothing, b = a, farBefore, farAfter] = around(k);
    // At the edges, the two near neighbours are used instead of the missing ones, which gives their mean.
    const [c, d] = farBefore && farAfter ? [farBefore, farAfter] : [a, b];
    for (let x = 0; x < line.length; x += step)
      line[x] = (line[x] ?? 0) + ((9 * ((a[x] ?? 0) + (b[x] ?? 0)) - (c[x] ?? 0) - (d[x] ?? 0) + 8) >> 4);
  }
}

function unfoldAcross(line: Int16Array, step: number): void {
  const { length } = line;
  const far = 3 * step;
  for (let x = 0, c = 0, a = 0, b = step < length ? (line[step] ?? 0) : 0; x < length; x += 2 * step) {
    const d = x + far < length ? (line[x + far] ?? 0) : 0;
    line[x] = (line[x] ?? 0) - ((9 * (a + b) - c - d + 16) >> 5);
    c = a;
    a = b;
    b = d;
  }
  for (let x = step; x < length; x += 2 * step) {
    const near = (line[x - step] ?? 0) + (line[x + step < length ? x + step : x - step] ?? 0);
    const outer = x >= far && x + far < length ? (line[x - far] ?? 0) + (line[x + far] ?? 0) : near;
    line[x] = (line[x] ?? 0) + ((9 * near - outer + 8) >> 4);
  }
}
