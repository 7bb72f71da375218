// Each featured family's name in its own type, drawn by `scripts/storage/drawFontPreviews.mjs`.

import type { ImageSourcePropType } from "react-native";
import EBGaramond from "../../../../assets/images/fonts/EBGaramond.png";
import HuiWenFangsong from "../../../../assets/images/fonts/HuiWenFangsong.png";
import HuiWenZhengkai from "../../../../assets/images/fonts/HuiWenZhengkai.png";
import Inter from "../../../../assets/images/fonts/Inter.png";
import JingHuaLaosong from "../../../../assets/images/fonts/JingHuaLaosong.png";
import Lora from "../../../../assets/images/fonts/Lora.png";
import LXGWWenkai from "../../../../assets/images/fonts/LXGWWenkai.png";
import Montserrat from "../../../../assets/images/fonts/Montserrat.png";
import NotoSans from "../../../../assets/images/fonts/NotoSans.png";
import NotoSansSC from "../../../../assets/images/fonts/NotoSansSC.png";
import NotoSerif from "../../../../assets/images/fonts/NotoSerif.png";
import NotoSerifSC from "../../../../assets/images/fonts/NotoSerifSC.png";
import OpenSans from "../../../../assets/images/fonts/OpenSans.png";
import PlayfairDisplay from "../../../../assets/images/fonts/PlayfairDisplay.png";
import Poppins from "../../../../assets/images/fonts/Poppins.png";
import PTSerif from "../../../../assets/images/fonts/PTSerif.png";
import Quicksand from "../../../../assets/images/fonts/Quicksand.png";
import Roboto from "../../../../assets/images/fonts/Roboto.png";
import Ubuntu from "../../../../assets/images/fonts/Ubuntu.png";
import ZhuqueFangsong from "../../../../assets/images/fonts/ZhuqueFangsong.png";

/**
 * Looks up the bundled preview image for a font family. The images are imported statically because
 * React Native's bundler has to know each asset at build time; a path put together from the name
 * at run time would not work. The shorthand properties make each import's identifier the lookup
 * key, so renaming an import also changes which family finds it.
 */
const pictures: Record<string, ImageSourcePropType> = {
  LXGWWenkai,
  NotoSansSC,
  NotoSerifSC,
  ZhuqueFangsong,
  JingHuaLaosong,
  HuiWenZhengkai,
  HuiWenFangsong,
  EBGaramond,
  Inter,
  Lora,
  Montserrat,
  NotoSans,
  NotoSerif,
  OpenSans,
  PlayfairDisplay,
  Poppins,
  PTSerif,
  Quicksand,
  Roboto,
  Ubuntu,
};

/**
 * Removes the spaces to get the key: "Noto Sans SC" becomes "NotoSansSC". Case and other
 * characters must match exactly. A family without a picture gives undefined, so a new one needs an
 * import and an entry above.
 */
export const previewOf = (family: string) => pictures[family.replaceAll(" ", "")];
