// The artwork of generated covers: a spine, a line below the title, and hills under a moon. It is a single image, so
// that long lists render fast.

import { coverColors } from "../base/themes";

type Palette = keyof typeof coverColors;

const hills = [
  { opacity: 0.22, path: "M0 33C8 23 17 22 25 30C33 38 41 34 46 41C52 50 55 58 60 60H0Z" },
  { opacity: 0.3, path: "M0 43C9 36 17 37 26 43C35 49 43 47 49 53C53 57 56 59 60 60H0Z" },
  { opacity: 0.5, path: "M0 52C10 47 20 48 30 53C38 57 46 56 56 60H0Z" },
];
const birds = "M9 14q2.2-2.4 4.4 0q2.2-2.4 4.4 0M19 21q1.6-1.8 3.2 0q1.6-1.8 3.2 0";
const spine = [
  [0, "#000", 0.16],
  [0.25, "#000", 0.03],
  [0.55, "#fff", 0.45],
  [0.78, "#000", 0.2],
  [1, "#000", 0],
] as const;

const drawn = new Map<Palette, string>();

/** Returns a data URI of an image of 90 × 130. */
export function coverArt(palette: Palette): string {
  const art = drawn.get(palette) ?? `data:image/svg+xml,${encodeURIComponent(draw(palette))}`;
  drawn.set(palette, art);
  return art;
}

function draw(palette: Palette): string {
  const { backgroundColor: paper, color: ink } = coverColors[palette];
  const stops = spine.map(
    ([at, color, opacity]) => `<stop offset="${at}" stop-color="${color}" stop-opacity="${opacity}"/>`,
  );
  const layers = hills.map(({ opacity, path }) => `<path d="${path}" opacity="${opacity}"/>`);
  return `<svg xmlns="http://www.w3.org/2000/svg" width="90" height="130" viewBox="0 0 90 130">
    <linearGradient id="spine">${stops.join("")}</linearGradient>
    <path fill="${paper}" d="M0 0h90v130H0Z"/>
    <path fill="url(#spine)" d="M0 0h7v130H0Z"/>
    <path fill="${ink}" d="M13 40h65v.5H13ZM14 59h65v60H14Z"/>
    <g fill="#fff" transform="translate(14 59)">
      <circle cx="41" cy="19" r="7.5" opacity=".88"/>${layers.join("")}
      <path d="${birds}" fill="none" stroke="#fff" stroke-linecap="round" opacity=".75"/>
    </g>
  </svg>`;
}
