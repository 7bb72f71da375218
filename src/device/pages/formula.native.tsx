// A formula in TeX. Nothing on a phone can set it outside a web view, so it is a line of text.

import { useMemo } from "react";
import { Text } from "react-native";
import { texToText } from "./texToText";

export function Formula({ tex, isBlock }: { tex: string; isBlock: boolean }) {
  const text = useMemo(() => {
    try {
      return texToText(tex);
    } catch {
      return tex;
    }
  }, [tex]);
  // From the left, also within a text from the right.
  const line = `\u2066${text}\u2069`;
  return <Text>{isBlock ? `\n${line}\n` : line}</Text>;
}
