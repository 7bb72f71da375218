// The colours of a picture, as hex texts.

import { getColors } from "react-native-image-colors";
import { readableAddress } from "../storage/addresses.native";
import type { ImageColors } from "./imageColors";

/** Rejects when it is no picture. */
export async function colorsOfImage(path: string): Promise<ImageColors | null> {
  const colors = await getColors(await readableAddress(path), { cache: true, key: path });
  // iOS tells the colour that surrounds the picture's subject, and no average.
  return colors.platform === "ios"
    ? { average: colors.background, dominant: colors.background }
    : { average: "average" in colors ? colors.average : colors.dominant, dominant: colors.dominant };
}
