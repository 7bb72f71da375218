// An arrow that points on, or back to where one came from, in the direction in which the language runs.

import Feather from "@expo/vector-icons/Feather";
import type { ColorValue } from "react-native";
import { useLanguage } from "@/locales/useLanguage";

interface ChevronProps {
  pointsBack?: boolean;
  size?: number;
  color: ColorValue;
}

export function Chevron({ pointsBack = false, size = 18, color }: ChevronProps) {
  const { isFromRight } = useLanguage();
  return (
    <Feather name={pointsBack === isFromRight ? "chevron-right" : "chevron-left"} size={size} color={color} />
  );
}
