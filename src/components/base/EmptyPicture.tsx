// The illustration above the text of an empty list: an open book.

import type { ColorValue } from "react-native";
import Svg, { Circle, Path, Rect } from "react-native-svg";

/**
 * The size equals the view box, so one unit in the paths is one layout unit on the screen.
 */
export function EmptyPicture({ color }: { color: ColorValue }) {
  // Spread into each outlined shape to keep their lines alike; the bar at the bottom is filled
  // instead. `as const` keeps "round" a literal type, which the SVG props require in place of a
  // plain string.
  const stroke = {
    stroke: color,
    strokeWidth: 2.5,
    strokeLinecap: "round",
    strokeLinejoin: "round",
  } as const;
  return (
    <Svg width={156} height={158} viewBox="0 0 156 158" fill="none" opacity={0.45} aria-hidden>
      <Path
        d="M78 62C64 50 44 47 24 50v64c20-3 40 0 54 12 14-12 34-15 54-12V50c-20-3-40 0-54 12Z"
        {...stroke}
      />
      <Path d="M78 62v64M16 59v66c22-4 44-1 62 10 18-11 40-14 62-10V59" {...stroke} />
      <Path
        d="M37 68c9-.6 18 .8 26 4.500M37 82c9-.6 18 .8 26 4.500M119 68c-9-.6-18 .8-26 4.500"
        {...stroke}
        opacity={0.5}
      />
      <Circle cx={78} cy={26} r={5} {...stroke} />
      <Path d="M50 34l4 4M106 34l-4 4M33 24h.01M123 24h.01" {...stroke} />
      <Rect x={60} y={146} width={36} height={2.5} rx={1.25} fill={color} opacity={0.4} />
    </Svg>
  );
}
