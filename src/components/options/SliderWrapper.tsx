// A slider for a numeric setting, which it reads and stores itself.

import { useState } from "react";
import { ConfigService } from "@/kit/settings/configService";
import type { NumberKey } from "@/kit/settings/readerSettings";
import { setting } from "@/kit/settings/setting";
import { useT } from "@/locales/i18n";
import type { TextKey } from "@/locales/textKey";
import { StepSlider } from "./StepSlider";
import { type Range, storedValue } from "./sliderValue";
import { storeSetting } from "./storeSetting";

interface SliderWrapperProps extends Range {
  /** The setting's name; also the control's accessible name. */
  title: TextKey;
  /** The setting's key. */
  mode: NumberKey;
  /** Shown while no value is stored, instead of the setting's default. */
  unsetValue?: number;
  /** Shown if the current value is not a number. */
  valueText?: TextKey;
  onStore?: () => void;
}

export function SliderWrapper(props: SliderWrapperProps) {
  const { title, mode, unsetValue, valueText, onStore, ...range } = props;
  const t = useT();
  const [stored, setStored] = useState(() =>
    ConfigService.getReaderConfig(mode) ? setting(mode) : undefined,
  );
  const value = stored ?? unsetValue ?? setting(mode);
  const commit = (next: number) => {
    setStored(next);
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
