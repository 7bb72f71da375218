import { colorsOfImage } from "@/device/pictures/imageColors";
import { textColorsOn } from "@/kit/util/colors";

export interface PictureColors {
  /** The picture's average colour, for what stands beside it. */
  backgroundColor: string;
  textColor: string;
  accessibleTextColor: string;
  dominant: string;
  average: string;
}

/** Colours that go with a picture; black on white when it cannot be read. */
export async function analyzeImageColors(path: string): Promise<PictureColors> {
  try {
    const { average, dominant } = (await colorsOfImage(path)) ?? { average: "#FFFFFF", dominant: "#000000" };
    return { backgroundColor: average, ...textColorsOn(average), dominant, average };
  } catch (error) {
    console.error("Error analyzing image colors:", error);
    const [black, white] = ["#000000", "#FFFFFF"];
    return {
      backgroundColor: white,
      textColor: black,
      accessibleTextColor: black,
      dominant: white,
      average: white,
    };
  }
}
