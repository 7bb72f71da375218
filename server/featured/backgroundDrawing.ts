// The featured reading backgrounds as SVG: ten motifs in ten colours, all faint enough to read on.

const [width, height] = [1080, 1920];

const palettes: readonly (readonly [paper: string, ink: string])[] = [
  ["#f6efe0", "#b08d57"],
  ["#e6f0e6", "#5c9470"],
  ["#e7eff7", "#5b87b5"],
  ["#faecec", "#cf7f88"],
  ["#1b2433", "#7f9fd1"],
  ["#f0ecf7", "#8f7bbd"],
  ["#f3f3f0", "#83878a"],
  ["#fbeedd", "#dd9552"],
  ["#e3f2f1", "#469c9a"],
  ["#22211e", "#b79f72"],
];

/**
 * `at` counts from 0, and the pieces are joined without a separator. Path numbers must bring their
 * own, as the trailing space in `fibres` does.
 */
const times = (count: number, draw: (at: number) => string) =>
  Array.from({ length: count }, (_, at) => draw(at)).join("");
const disc = (x: number, y: number, radius: number, opacity: number) =>
  `<circle cx="${x}" cy="${y}" r="${radius}" opacity="${opacity}"/>`;
const shape = (path: string, opacity: number) => `<path d="${path}" opacity="${opacity}"/>`;
const line = (path: string, opacity: number, thickness = 3) =>
  `<path d="${path}" fill="none" stroke="currentColor" stroke-width="${thickness}" opacity="${opacity}"/>`;
/**
 * 113 points, 10 apart, run from x = -20 to 1100, so the ends lie 20 outside the picture. One full
 * swing takes 2π times `length` units.
 */
const wave = (y: number, swing: number, length: number, shift: number) =>
  `M-20 ${y}${times(113, (at) => `L${at * 10 - 20} ${y + swing * Math.sin((at * 10) / length + shift)}`)}`;
/**
 * Closes a ridge down to the lower edge and back to x = -20, which is where the ridge has to
 * begin.
 */
const ground = (ridge: string, opacity: number) => shape(`${ridge}V${height}H-20Z`, opacity);
/**
 * Drawn from its stalk at 0,0. SVG applies the transforms from right to left, so the stalk ends up
 * exactly at x, y whatever the angle and size.
 */
const leaf = (x: number, y: number, angle: number, size: number) =>
  `<path d="M0 0Q50-32 120 0Q50 32 0 0" opacity=".17" transform="translate(${x} ${y}) rotate(${angle}) scale(${size})"/>`;

/** Returns a number between two bounds. */
type Any = (least: number, most: number) => number;

/** Each returns SVG. */
const motifs = Object.values<(any: Any) => string>({
  // Each ridge starts 95 lower and lies over the ones before it, so the faint layers add up and
  // darken downwards.
  hills: (any) =>
    disc(any(200, 880), any(1330, 1420), 90, 0.12) +
    times(4, (at) => ground(wave(1520 + at * 95, any(30, 70), any(130, 260), any(0, 6)), 0.09)),
  twigs: (any) =>
    times(2, (corner) => {
      // Steps of 34 and 27 follow the slope of the twig's line: the last leaf sits at 374, 327,
      // just before its end at 380, 332. Odd and even leaves point to opposite sides.
      const leaves = times(12, (at) =>
        leaf(at * 34, 30 + at * 27, at % 2 ? any(-20, 5) : any(75, 100), any(0.8, 1.3)),
      );
      return `<g transform="rotate(${corner * 180} 540 960)">${line("M0 30L380 332", 0.22, 4)}${leaves}</g>`;
    }),
  bubbles: (any) => times(26, () => disc(any(0, width), any(0, height), any(30, 190), any(0.03, 0.07))),
  ripples: (any) => {
    // Drawn once for all lines, so that neighbours differ by an even shift. Values of their own
    // would make the lines cross.
    const [length, drift] = [any(110, 200), any(0.1, 0.25)];
    return times(42, (at) => line(wave(at * 48, 30, length, at * drift), 0.12));
  },
  // Squaring crowds the stars towards the top: 0.5 becomes a quarter, or y = 480, so about half of
  // them lie above that.
  stars: (any) =>
    shape("M900 130A90 90 0 1 0 985 260A76 76 0 0 1 900 130", 0.24) +
    times(170, () => disc(any(0, width), height * any(0, 1) ** 2, any(1.5, 5), any(0.1, 0.32))),
  fibres: (any) =>
    times(900, () =>
      line(`M${any(0, width)} ${any(0, height)}q${times(4, () => `${any(-45, 45)} `)}`, any(0.05, 0.16), 1.5),
    ),
  peaks: (any) =>
    times(3, (at) => {
      const foot = 1600 + at * 110;
      return ground(
        `M-20 ${foot}${times(9, (step) => `L${step * 140} ${foot - (step % 2 ? any(90, 230) : any(0, 50))}`)}`,
        0.1,
      );
    }),
  rings: (any) =>
    times(3, (at) => {
      const [x, y] = [at % 2 ? any(0, 150) : any(900, width), at * 860 + any(0, 200)];
      // SVG leaves out an arc that ends where it starts, so this one stops 0.1 short of the full
      // circle.
      const ring = (radius: number) => `M${x - radius} ${y}a${radius} ${radius} 0 1 0 0-.1`;
      return times(9, (step) => line(ring(40 + step * 42), 0.2 - step * 0.02));
    }),
  petals: (any) => times(34, () => leaf(any(0, width), any(0, height), any(0, 360), any(0.3, 0.7))),
  frame: () =>
    line("M36 36H1044V1884H36Z", 0.35, 4) +
    line("M52 52H1028V1868H52Z", 0.22, 2) +
    times(4, (at) => disc(at % 2 ? width : 0, at < 2 ? 0 : height, 150, 0.12)),
});

/** The same picture at every run. Neighbours differ in motif and in colour. */
export function drawBackground(index: number): string {
  // The 1 keeps the seed from being 0, which multiplying would never leave. Products stay below
  // 2^53 and so are exact. Motifs draw from one sequence: adding or reordering calls of `any`
  // changes the pictures.
  let seed = (index + 1) * 7919;
  const any: Any = (least, most) => {
    seed = (seed * 48271) % 2147483647;
    return least + (seed / 2147483647) * (most - least);
  };
  // The colour moves on by one after each round of motifs: index 9 has motif 9 and palette 9,
  // index 10 has motif 0 and palette 1.
  const [paper, ink] = palettes[(index + Math.floor(index / motifs.length)) % palettes.length] ?? [];
  const motif = motifs[index % motifs.length]?.(any);
  return `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 ${width} ${height}" width="${width}" height="${height}"
    color="${ink}" fill="${ink}"><rect width="100%" height="100%" fill="${paper}"/>${motif}</svg>`;
}
