// A line chart: a smooth curve through marked points, with a gradient below it.

import { useId } from "react";
import { type ColorValue, StyleSheet } from "react-native";
import Svg, { Circle, Defs, LinearGradient, Path, Stop } from "react-native-svg";

const RADIUS = 4;

interface AreaLineProps {
  points: { x: number; y: number }[];
  color: ColorValue;
  width: number;
  height: number;
}

export function AreaLine({ points, color, width, height }: AreaLineProps) {
  const fade = `fade${useId().replace(/\W/g, "")}`;
  // The curve is horizontal at every point, so that it never drops below zero.
  const curve = points
    .map(({ x, y }, at) => {
      const before = points[at - 1];
      if (!before) return `M${x} ${y}`;
      const middle = (before.x + x) / 2;
      return `C${middle} ${before.y} ${middle} ${y} ${x} ${y}`;
    })
    .join("");
  return (
    <Svg aria-hidden width={width} height={height + RADIUS} style={styles.picture}>
      <Defs>
        <LinearGradient id={fade} x1="0" y1="0" x2="0" y2="1">
          <Stop offset="0" stopColor={color} stopOpacity={0.3} />
          <Stop offset="1" stopColor={color} stopOpacity={0.02} />
        </LinearGradient>
      </Defs>
      <Path d={`${curve}V${height}H${points[0]?.x}Z`} fill={`url(#${fade})`} />
      <Path d={curve} fill="none" stroke={color} strokeWidth={2.5} />
      {points.map(({ x, y }) => (
        <Circle key={x} cx={x} cy={y} r={RADIUS} fill={color} />
      ))}
    </Svg>
  );
}

// Half of a point at zero is drawn below the axis.
const styles = StyleSheet.create({ picture: { marginBottom: -RADIUS } });
