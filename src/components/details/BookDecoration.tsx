// Two laurel branches as decoration at both sides of a cover.

import type { ColorValue } from "react-native";
import Svg, { Path, type SvgProps } from "react-native-svg";

const WIDTH = 369;
const LEAVES = 21;

/** The path of one branch: pairs of leaves along a curve, and a single leaf at its tip. */
function sprig(place: (x: number) => number): string {
  return Array.from({ length: LEAVES }, (_, leaf) => {
    const angle = 1.75 + Math.floor(leaf / 2) * 0.187;
    const [x, y] = [88 + 70 * Math.cos(angle), 56 + 76 * Math.sin(angle)];
    const spread = leaf === LEAVES - 1 ? 0 : leaf % 2 ? 0.62 : -0.62;
    const direction = angle + Math.PI / 2 + spread;
    const point = (along: number, across: number) => {
      const [cos, sin] = [Math.cos(direction), Math.sin(direction)];
      return `${place(x + along * cos - across * sin).toFixed(1)} ${(y + along * sin + across * cos).toFixed(1)}`;
    };
    return `M${point(1, 0)}Q${point(9, 6)} ${point(19, 0)}Q${point(9, -6)} ${point(1, 0)}Z`;
  }).join("");
}

const sprigs = [sprig((x) => x), sprig((x) => WIDTH - x)];

export function BookDecoration({ backgroundColor, ...props }: SvgProps & { backgroundColor: ColorValue }) {
  return (
    <Svg width={WIDTH} height={144} viewBox={`0 0 ${WIDTH} 144`} fill="none" aria-hidden {...props}>
      {sprigs.map((path) => (
        <Path key={path} d={path} fill={backgroundColor} />
      ))}
    </Svg>
  );
}
