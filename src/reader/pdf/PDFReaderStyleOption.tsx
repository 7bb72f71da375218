// The menu's page for how the PDF view shows its pages. Each control opens the reader anew by itself.

import { PDFSliderList, PDFSwitchList } from "@/components/options/optionTables";
import { SettingsRows } from "@/components/settings/SettingsRows";
import { SliderRow } from "../panels/style/SliderRow";
import { ThemeMenu } from "../panels/theme/ThemeMenu";

// "Right-to-left page turning" says the same as "Enable RTL mode".
const switches = PDFSwitchList.filter(({ mode }) => mode !== "enablePDFRTL");

export function PDFReaderStyleOption() {
  return (
    <>
      <ThemeMenu mode="backgroundColor" />
      {PDFSliderList.map(({ optionTitle, mode, minValue, maxValue, step }) => (
        <SliderRow key={mode} title={optionTitle} {...{ mode, minValue, maxValue, step }} />
      ))}
      <SettingsRows rows={switches} />
    </>
  );
}
