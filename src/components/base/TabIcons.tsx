// The tab bar's icons, as outlines with a stroke width of 2. The selected tab's icon is filled.

import type { ColorValue } from "react-native";
import Svg, { Path } from "react-native-svg";

/**
 * Builds each icon from constant SVG path strings. A drawing holds a grid and up to two paths, and
 * the exported components only pair a drawing with the caller's props. `Drawn` then renders the
 * filled path first and strokes the outline over it, both in the same colour. Every path piece
 * starts with an absolute `M`, so pieces can be joined as strings and remain separate shapes.
 */
export interface IconProps {
  color: ColorValue;
  width?: number;
  height?: number;
}

interface Drawing {
  /**
   * The size of the drawing's coordinate system, and also the icon's default size where `width` or
   * `height` is not given.
   */
  grid: [width: number, height: number];
  outline?: string;
  filled?: string;
}

const roof = "M1.5 9.6 10 2l8.5 7.6";
const house = "M4 12.3 10 7l6 5.3v7.2a2 2 0 0 1-2 2H6a2 2 0 0 1-2-2Z";
const book =
  "M9.5 2h5A1.5 1.5 0 0 1 16 3.5v17a1.5 1.5 0 0 1-1.5 1.5h-5A1.5 1.5 0 0 1 8 20.5v-17A1.5 1.5 0 0 1 9.5 2Z";
/**
 * Two open brackets on either side of the book. Their ends lie at x = 8 and x = 16, exactly on the
 * book's sides, so the three shapes look joined.
 */
const panels =
  "M8 7H3.5A1.5 1.5 0 0 0 2 8.5v12A1.5 1.5 0 0 0 3.5 22H8M16 7h4.5A1.5 1.5 0 0 1 22 8.5v12a1.5 1.5 0 0 1-1.5 1.5H16";
const ribbon = "M5.5 2h9A2.5 2.5 0 0 1 17 4.5V21l-7-4.8L3 21V4.5A2.5 2.5 0 0 1 5.5 2Z";

const homeIcon: Drawing = { grid: [20, 23], outline: roof + house };
/**
 * Only the house is filled. The roof is an open line, and filling it would close it to a triangle
 * that overlaps the house.
 */
const homeSelectedIcon: Drawing = { grid: [20, 24], outline: roof + house, filled: house };
const shelfIcon: Drawing = { grid: [24, 24], outline: book + panels };
const shelfSelectedIcon: Drawing = { grid: [24, 24], outline: book + panels, filled: book };
const bookmarkIcon: Drawing = { grid: [20, 23], outline: ribbon };
const bookmarkSelectedIcon: Drawing = { grid: [20, 23], outline: ribbon, filled: ribbon };
const settingIcon: Drawing = { grid: [29, 26], outline: hexagon(14.5, 13, 12.5) + hexagon(14.5, 13, 5) };
/**
 * There is no outline here, so the hexagon may come closer to the grid's border. The three nested
 * shapes alternate: solid from radius 12.5 to 6, a gap from 6 to 4, and a solid centre.
 */
const settingSelectedIcon: Drawing = {
  grid: [26, 23],
  filled: hexagon(13, 11.5, 12.5) + hexagon(13, 11.5, 6) + hexagon(13, 11.5, 4),
};

export const HomeIcon = (props: IconProps) => <Drawn {...props} drawing={homeIcon} />;
export const HomeSelectedIcon = (props: IconProps) => <Drawn {...props} drawing={homeSelectedIcon} />;
export const ShelfIcon = (props: IconProps) => <Drawn {...props} drawing={shelfIcon} />;
export const ShelfSelectedIcon = (props: IconProps) => <Drawn {...props} drawing={shelfSelectedIcon} />;
export const BookmarkIcon = (props: IconProps) => <Drawn {...props} drawing={bookmarkIcon} />;
export const BookmarkSelectedIcon = (props: IconProps) => <Drawn {...props} drawing={bookmarkSelectedIcon} />;
export const SettingIcon = (props: IconProps) => <Drawn {...props} drawing={settingIcon} />;
export const SettingSelectedIcon = (props: IconProps) => <Drawn {...props} drawing={settingSelectedIcon} />;

function Drawn({ drawing, color, width, height }: IconProps & { drawing: Drawing }) {
  const { grid, outline, filled } = drawing;
  return (
    <Svg width={width ?? grid[0]} height={height ?? grid[1]} viewBox={`0 0 ${grid[0]} ${grid[1]}`}>
      {/* With "evenodd", an inner shape is cut out of the outer one. */}
      {filled && <Path d={filled} fill={color} fillRule="evenodd" />}
      {outline && (
        <Path
          d={outline}
          stroke={color}
          strokeWidth={2}
          fill="none"
          strokeLinecap="round"
          strokeLinejoin="round"
        />
      )}
    </Svg>
  );
}

/** The path of a hexagon with a horizontal lower edge and rounded corners. */
function hexagon(x: number, y: number, radius: number): string {
  // Corner 0 points to the right and the index runs clockwise, because y grows downwards. Indexes
  // -1 and 6 are valid too, as the angle simply wraps around.
  const corner = (index: number) => {
    const angle = (index * Math.PI) / 3;
    return [x + radius * Math.cos(angle), y + radius * Math.sin(angle)] as const;
  };
  const between = (from: number, to: number, share: number) => {
    const [[fromX, fromY], [toX, toY]] = [corner(from), corner(to)];
    return `${(fromX + (toX - fromX) * share).toFixed(2)} ${(fromY + (toY - fromY) * share).toFixed(2)}`;
  };
  // Each corner is a curve from 80% of the side before it to 20% of the side after it, with the
  // corner itself as control point. For `hexagon(14.5, 13, 12.5)` the first is `M25.75 10.83Q27.00
  // 13.00 25.75 15.17`. The `L` commands draw the straight parts between the curves, and the final
  // `Z` draws the last one.
  const sides = [0, 1, 2, 3, 4, 5].map((index) => {
    const [cornerX, cornerY] = corner(index);
    const start = between(index - 1, index, 0.8);
    const end = between(index, index + 1, 0.2);
    return `${index === 0 ? "M" : "L"}${start}Q${cornerX.toFixed(2)} ${cornerY.toFixed(2)} ${end}`;
  });
  return `${sides.join("")}Z`;
}
