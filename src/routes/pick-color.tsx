/*
 * Shows the color picker and gives it choosePageLook to call with a choice.
 */
import { ColorPickerScreen } from "@/components/customise/colors/ColorPickerScreen";
import { choosePageLook } from "@/reader/panels/theme/pageColors";

export default function PickColor() {
  return <ColorPickerScreen onChoose={choosePageLook} />;
}
