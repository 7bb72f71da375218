// A service's mark as a vector picture, fitted into a box. People hear nothing of it: its name stands beside it.

import { View } from "react-native";
import { SvgXml } from "react-native-svg";

export interface Mark {
  /** The content of an SVG of this size. */
  body: string;
  width?: number;
  height?: number;
}

interface LogoProps {
  mark: Mark;
  width: number;
  height: number;
  /** In place of the mark's own colours. */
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
