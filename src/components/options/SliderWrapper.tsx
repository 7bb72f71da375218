// A slider for one number among the settings, which it stores itself.

import { useState } from "react";
import { ConfigService } from "@/kit/settings/configService";
import type { NumberKey } from "@/kit/settings/readerSettings";
import { setting } from "@/kit/settings/setting";
import { useT } from "@/locales/i18n";
import { StepSlider } from "./StepSlider";
import { type Range, storedValue } from "./sliderValue";
import { storeSetting } from "./storeSetting";

interface SliderWrapperProps extends Range {
  /** What is set, as a text key: the control's name. */
  title: string;
  mode: NumberKey;
  /** Shown while nothing is stored, instead of the setting's default. */
  unsetValue?: number;
  /** What holds now is no number, and is told in words: a text key. */
  valueText?: string;
  onStore?: () => void;
}

export function SliderWrapper(props: SliderWrapperProps) {
  const { title, mode, unsetValue, valueText, onStore, ...range } = props;
  const t = useT();
  const [value, setValue] = useState(() =>
    ConfigService.getReaderConfig(mode) ? setting(mode) : (unsetValue ?? setting(mode)),
  );
  const commit = (next: number) => {
    setValue(next);
    storeSetting(mode, storedValue(mode, next));
    onStore?.();
  };
  return (
    <StepSlider
      label={t(title)}
      {...range}
      value={value}
      valueText={valueText && t(valueText)}
      onCommit={commit}
    />
  );
}
