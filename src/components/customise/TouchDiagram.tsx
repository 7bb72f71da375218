// A diagram of a page with the borders between its three tap zones.

import type { ColorValue } from "react-native";
import Svg, { Path, Text } from "react-native-svg";
import { fontFamily } from "@/device/screen/fontFamily";
import type { TouchControl } from "./touchControlConfig";

/**
 * Three by three cells make up the 270 × 420 of the view box. The path in `bordersOf` has these
 * sizes written out, so they must change together.
 */
const cell = { width: 90, height: 140 };
const cells = [1, 2, 3, 4, 5, 6, 7, 8, 9];
/**
 * Cells are numbered from 1, row by row from the top left. Cell 6 is the third in the second row,
 * so its corner is at 180, 140.
 */
const cornerOf = (number: number) => ({
  x: ((number - 1) % 3) * cell.width,
  y: Math.floor((number - 1) / 3) * cell.height,
});

/**
 * All drawing is in units of the view box, and `width` only sets the scale. At a width of 236 a
 * letter is about 18.2 units high, which is 15.9 on the screen, as at any other width.
 */
export function TouchDiagram({
  control,
  color,
  width,
}: {
  control: TouchControl;
  color: ColorValue;
  width: number;
}) {
  // Compensates for the diagram's scale, so that the letters always have the same size on the screen.
  const letterSize = 4_300 / width;
  return (
    <Svg width={width} height={(width * 420) / 270} viewBox="0 0 270 420" aria-hidden>
      <Path d={bordersOf(control)} stroke={color} strokeWidth={2} fill="none" />
      {Object.entries(control.letters).map(([letter, number]) => (
        <Text
          key={letter}
          x={cornerOf(number).x + cell.width / 2}
          y={cornerOf(number).y + cell.height / 2 + letterSize / 3}
          fill={color}
          fontFamily={fontFamily("") ?? "sans-serif"}
          fontSize={letterSize}
          fontWeight="bold"
          textAnchor="middle"
        >
          {letter}
        </Text>
      ))}
    </Svg>
  );
}

/**
 * Returns SVG path data for the borders. Zones are compared as objects, so two cells are parted
 * when different entries of `layout` contain them.
 */
function bordersOf({ layout }: TouchControl): string {
  const areaOf = (number: number) => Object.values(layout).find(({ area }) => area.includes(number));
  const isParted = (one: number, other: number) => areaOf(one) !== areaOf(other);
  // A zone B of one cell is taken to be cell 5. Its four borders are then left out of the straight
  // lines and drawn as one outline at the end.
  const isCentreAlone = layout.B.area.length === 1;
  const isLine = (one: number, other: number) =>
    isParted(one, other) && !(isCentreAlone && [one, other].includes(5));
  // Each cell adds only its right and lower border, so no shared border is drawn twice. The last
  // column and the last row skip theirs, which would lie on the page's edge.
  const lines = cells.map((number) => {
    const { x, y } = cornerOf(number);
    const right =
      number % 3 !== 0 && isLine(number, number + 1) ? `M${x + cell.width} ${y}v${cell.height}` : "";
    const below = number < 7 && isLine(number, number + 3) ? `M${x} ${y + cell.height}h${cell.width}` : "";
    return right + below;
  });
  if (!isCentreAlone) return lines.join("");
  // The corners of the centre zone are rounded, except where another border starts.
  const radius = (corner: number, ...beside: number[]) =>
    beside.some((other) => isParted(corner, other)) ? 0 : 9;
  // Clockwise from the top left. Each corner of the centre is compared with the two cells next to
  // the diagonal one: if 1 and 2 are in different zones, a line ends at that corner, and a radius
  // of 0 lets it meet the outline.
  const [a, b, c, d] = [radius(1, 2, 4), radius(3, 2, 6), radius(9, 6, 8), radius(7, 4, 8)];
  // Runs clockwise around cell 5, from 90 to 180 across and 140 to 280 down. With a radius of 0
  // the curve has no length and leaves a square corner.
  const centre =
    `M${90 + a} 140H${180 - b}q${b} 0 ${b} ${b}V${280 - c}q0 ${c} ${-c} ${c}` +
    `H${90 + d}q${-d} 0 ${-d} ${-d}V${140 + a}q0 ${-a} ${a} ${-a}Z`;
  return lines.join("") + centre;
}
