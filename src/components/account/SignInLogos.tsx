// The marks of the sign-in providers, and the flag of the region China.

import github from "@iconify/icons-logos/github-icon";
import google from "@iconify/icons-logos/google-icon";
import microsoft from "@iconify/icons-logos/microsoft-icon";
import Svg, { Circle, Path } from "react-native-svg";
import { Logo } from "../base/Logo";

/**
 * Draws the providers' logos at fixed sizes, and the Chinese flag as a round icon built from one
 * star shape.
 */
export const GoogleIcon = () => <Logo mark={google} width={19} height={19} />;
export const MicrosoftIcon = () => <Logo mark={microsoft} width={18} height={18} />;
export const GithubIcon = ({ color = "#242424" }: { color?: string }) => (
  <Logo mark={github} width={22} height={22} color={color} />
);

/**
 * A five-pointed star of radius 1 around the origin, drawn in one line that goes to every second
 * point.
 */
const star = "M0-1 .588.809-.951-.309H.951L-.588.809Z";
/**
 * The first star is scaled to radius 3 and the rest stay at 1. The strings also serve as React
 * keys, so no two may be equal.
 */
const stars = [
  "translate(6 8) scale(3)",
  "translate(10.4 3.9)",
  "translate(12.4 6.4)",
  "translate(12.4 9.6)",
  "translate(10.4 12.1)",
];

export function ChinaFlagIcon() {
  return (
    <Svg aria-hidden width={16} height={16} viewBox="0 0 16 16">
      <Circle cx={8} cy={8} r={8} fill="#DE2910" />
      {stars.map((transform) => (
        <Path key={transform} d={star} transform={transform} fill="#FFDE00" />
      ))}
    </Svg>
  );
}
