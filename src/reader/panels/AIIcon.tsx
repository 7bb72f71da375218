// The letters A and I, for the assistant's round button.

import Svg, { Path, type SvgProps } from "react-native-svg";

export function AIIcon({ color = "#000000", ...props }: SvgProps) {
  return (
    <Svg width={21} height={16} viewBox="0 0 21 16" aria-hidden {...props}>
      <Path
        fill={color}
        fillRule="evenodd"
        d="M0 16 6 0h3l6 16h-2.9l-1.35-3.9h-6.5L2.9 16Zm5.1-6.3h4.8L7.5 2.9ZM18 0h2.8v16H18Z"
      />
    </Svg>
  );
}
