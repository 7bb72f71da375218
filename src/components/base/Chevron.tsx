// An arrow that points forwards or back. It is mirrored in right-to-left languages.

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
