// A service's logo as an SVG, scaled to fit a box. Hidden from screen readers, because the service's name is shown next
// to it.

import { View } from "react-native";
import { SvgXml } from "react-native-svg";

export interface Mark {
  /** The SVG's inner markup, for a view box of this size. */
  body: string;
  width?: number;
  height?: number;
}

interface LogoProps {
  mark: Mark;
  width: number;
  height: number;
  /** Replaces the logo's own colours. */
  color?: string;
}

export function Logo({ mark, width, height, color }: LogoProps) {
  const body = color ? mark.body.replace(/fill="#\w+"/g, `fill="${color}"`) : mark.body;
  const xml = `<svg viewBox="0 0 ${mark.width ?? 256} ${mark.height ?? 256}">${body}</svg>`;
  return (
    <View aria-hidden>
      <SvgXml xml={xml} width={width} height={height} />
    </View>
  );
}
