// The style panel's rows for trimming the edges of one PDF's pages.

import type { PageCrop } from "@engine/protocol";
import { useState } from "react";
import { PdfCropSliderList } from "@/components/options/optionTables";
import { StepSlider } from "@/components/options/StepSlider";
import { Toggle } from "@/components/options/Toggle";
import { useT } from "@/locales/i18n";
import { useReaderStore } from "@/stores/readerStore";
import { WebViewUtil } from "../bridge/webViewUtil";
import { TitledSlider } from "../panels/style/SliderRow";
import { hideControls } from "../session/controls";
import { getCropFromConfig, hasCropValues, noCrop, saveCrop } from "./pdfCrop";

/**
 * Edits the crop of one book with a switch and a slider for each edge. The stored crop is read
 * once on mount; after that each committed value goes into the state, is saved, and makes an open
 * page render again.
 */
export function PdfCropSection({ bookKey }: { bookKey: string }) {
  const t = useT();
  const [crop, setCrop] = useState(() => getCropFromConfig(bookKey));
  // Kept apart from the crop itself, so the sliders stay when all edges are back at 0. On the next
  // mount such a crop counts as off.
  const [isEnabled, setEnabled] = useState(() => hasCropValues(crop));

  /** Answers whether a book is there to show it. */
  const apply = (chosen: PageCrop) => {
    setCrop(chosen);
    saveCrop(bookKey, chosen);
    const { webviewRef } = useReaderStore.getState();
    if (webviewRef?.current) WebViewUtil.render(webviewRef);
    return Boolean(webviewRef?.current);
  };
  // Switching on stores nothing until a slider is moved. Switching off saves `noCrop`, which
  // deletes the book's entry.
  const toggle = (isWanted: boolean) => {
    setEnabled(isWanted);
    if (!isWanted) apply(noCrop);
  };

  return (
    <>
      <Toggle title="Crop PDF" value={isEnabled} onChange={toggle} />
      {isEnabled &&
        PdfCropSliderList.map(({ optionTitle, mode, minValue, maxValue, step }) => (
          <TitledSlider key={mode} title={optionTitle}>
            <StepSlider
              label={t(optionTitle)}
              value={crop[mode]}
              unit="%"
              {...{ minValue, maxValue, step }}
              onCommit={(value) => apply({ ...crop, [mode]: value }) && hideControls()}
            />
          </TitledSlider>
        ))}
    </>
  );
}
