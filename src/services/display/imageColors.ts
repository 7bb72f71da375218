import { colorsOfImage } from "@/device/pictures/imageColors";
import { textColorsOn } from "@/kit/util/colors";

export interface PictureColors {
  /** The image's average colour, used as the background around it. */
  backgroundColor: string;
  textColor: string;
  accessibleTextColor: string;
  dominant: string;
  average: string;
}

/** Picks background and text colours that match an image. Falls back to black on white if the image cannot be read. */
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
