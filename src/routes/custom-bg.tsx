/*
 * Shows the background screen and gives it choosePageLook to call with a choice.
 */
import { CustomBGScreen } from "@/components/customise/backgrounds/CustomBGScreen";
import { choosePageLook } from "@/reader/panels/theme/pageColors";

export default function CustomBackground() {
  return <CustomBGScreen onChoose={choosePageLook} />;
}
