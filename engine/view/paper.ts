// Tells paper from photos by the pixels of a picture: their red, green, blue and alpha values, from 0 to 255.

/** How much the tint of a scan's paper varies, and how much of the scan has it. */
const tint = { reach: 10, share: 0.5 };
/** Paper, and a faint shadow on it. */
const paper = { least: 235, greatestTint: 12 };
/** Paper that is seen through a hole, unlike a white shirt, is quite white. */
const hole = { least: 248, size: 0.01 };
/** How far its edge may be blurred, as a share of the picture, and how much darker than paper is surely photo. */
const blur = { width: 0.06, contrast: 120 };
/** Nearly all of it hangs together, while a drawing has labels. */
const mostInOne = 0.97;
/** How much of it is more than thin lines. */
const leastSolid = 0.7;
/** Shades in it. Drawings and logos have few. */
const leastShades = 20;

/** The paper of a scan has one tint, in all its shades. A bright photo has several. */
export function hasOneTint(pixels: Uint8ClampedArray): boolean {
  const tints = Array.from({ length: pixels.length / 4 }, (_, i) => {
    const [red = 0, green = 0, blue = 0] = pixels.subarray(4 * i, 4 * i + 3);
    return { red: red - green, blue: blue - green };
  });
  const usual = (side: "red" | "blue") =>
    tints.map((each) => each[side]).sort((one, other) => one - other)[tints.length >> 1] ?? 0;
  const [red, blue] = [usual("red"), usual("blue")];
  const alike = tints.filter(
    (each) => Math.abs(each.red - red) < tint.reach && Math.abs(each.blue - blue) < tint.reach,
  );
  return alike.length > tint.share * tints.length;
}

/**
 * The outline of a photo that does not fill its rectangle: one cut to an oval, or an object without its background. Around
 * it, a square picture with paper in its corners shows more paper. Returns how much each pixel belongs to the photo, up to
 * 255; undefined if this is no such photo.
 */
export function cutOut(pixels: Uint8ClampedArray, edge: number): Uint8ClampedArray | undefined {
  const count = edge * edge;
  const darkest = new Uint8Array(count);
  const isPaper = new Uint8Array(count);
  for (let i = 0; i < count; i++) {
    const [red = 0, green = 0, blue = 0] = [pixels[4 * i], pixels[4 * i + 1], pixels[4 * i + 2]];
    const least = Math.min(red, green, blue);
    darkest[i] = least;
    if (least >= paper.least && Math.max(red, green, blue) - least <= paper.greatestTint) isPaper[i] = 1;
  }
  const around = takeArea(isPaper, [0, edge - 1, count - edge, count - 1], edge);
  for (const hidden of takeAreas(isPaper, edge)) {
    const white = hidden.filter((i) => (darkest[i] ?? 0) >= hole.least).length;
    if (hidden.length > hole.size * count && white > hidden.length / 2) around.push(...hidden);
  }
  const photo = new Uint8Array(count).fill(1);
  for (const i of around) photo[i] = 0;

  const size = count - around.length;
  const main = [...takeAreas(photo.slice(), edge)].find((part) => part.length >= mostInOne * size);
  const inner = main?.filter(
    (i) => photo[i - 2] !== 0 && photo[i + 2] !== 0 && photo[i - 2 * edge] !== 0 && photo[i + 2 * edge] !== 0,
  );
  if (!inner || inner.length <= leastSolid * size) return undefined;
  const shadeOf = (i: number) =>
    ((pixels[4 * i] ?? 0) >> 3) * 1024 +
    ((pixels[4 * i + 1] ?? 0) >> 3) * 32 +
    ((pixels[4 * i + 2] ?? 0) >> 3);
  if (new Set(inner.map(shadeOf)).size < leastShades) return undefined;

  const opacity = new Uint8ClampedArray(count).fill(255);
  for (const i of around) opacity[i] = 0;
  let rim = around;
  for (let depth = 1; depth < blur.width * edge; depth++) {
    rim = rim.flatMap((i) => [i - edge, i - 1, i + 1, i + edge].filter((next) => photo[next]));
    for (const i of rim) photo[i] = 0;
    for (const i of rim)
      opacity[i] = 255 * Math.max(depth / (blur.width * edge), (255 - (darkest[i] ?? 0)) / blur.contrast);
  }
  return opacity;
}

/**
 * Removes all pixels from an area that hang together with the first ones, and returns them. At the ends of a row, the next
 * row's start counts as a neighbour: it is at the edge of the picture, too.
 */
function takeArea(area: Uint8Array, first: number[], edge: number): number[] {
  const taken = first.filter((i) => area[i]);
  for (const i of taken) area[i] = 0;
  for (const i of taken) {
    for (const next of [i - edge, i - 1, i + 1, i + edge]) {
      if (!area[next]) continue;
      area[next] = 0;
      taken.push(next);
    }
  }
  return taken;
}

function* takeAreas(area: Uint8Array, edge: number): Generator<number[]> {
  for (let i = area.indexOf(1); i >= 0; i = area.indexOf(1, i)) yield takeArea(area, [i], edge);
}
