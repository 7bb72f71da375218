// A settings row with a slider.

import type { TextStyle } from "@engine/protocol";
import { type ComponentProps, type ReactNode, useReducer, useState } from "react";
import { StyleSheet, View } from "react-native";
import { Button } from "@/components/base/Button";
import { Text } from "@/components/base/Text";
import { SliderList } from "@/components/options/optionTables";
import { SliderWrapper } from "@/components/options/SliderWrapper";
import { storeSetting } from "@/components/options/storeSetting";
import { ConfigService } from "@/kit/settings/configService";
import type { NumberKey } from "@/kit/settings/readerSettings";
import { useT } from "@/locales/i18n";
import type { TextKey } from "@/locales/textKey";
import { useReaderStore } from "@/stores/readerStore";

/**
 * Puts a slider beside its title. For a setting with `isInBook`, the space below the title shows
 * "Default" while nothing is stored, and otherwise a button that restores the book's value. That
 * choice hangs on local state, which the slider's `onStore` sets and `reset` clears. The props
 * come from an option table by way of `sliderOf`, and `TitledSlider` offers the bare layout to
 * other sliders.
 */
export interface SliderRowProps extends ComponentProps<typeof SliderWrapper> {
  /** The book's own value applies until the user sets one, and can be restored. */
  isInBook?: boolean;
}

export function SliderRow({ isInBook, ...slider }: SliderRowProps) {
  const { title, mode: key } = slider;
  const t = useT();
  // Looked up once, on mounting. An empty string counts as not stored, which is what `reset`
  // writes.
  const [isStored, setStored] = useState(() => !!ConfigService.getReaderConfig(key));
  // Serves as the slider's `key`: each reset mounts a new slider, so nothing the old one held can
  // outlast it.
  const [resets, countReset] = useReducer((count: number) => count + 1, 0);
  // For other settings this stays undefined, so a change of text style does not render their rows.
  const inBook = useReaderStore(({ textStyle }) => (isTextStyle(key) ? textStyle?.[key] : undefined));
  // This return has to stay below the hooks, which React needs in the same order at every render.
  if (!isInBook) {
    return (
      <TitledSlider title={title}>
        <SliderWrapper {...slider} />
      </TitledSlider>
    );
  }
  const reset = () => {
    // Emptied before the count goes up, so that the new slider starts without a stored value.
    storeSetting(key, "");
    setStored(false);
    countReset();
  };
  const note = isStored ? (
    <Button
      icon="rotate-ccw"
      label={t("Default")}
      aria-label={`${t(title)}: ${t("Default")}`}
      onPress={reset}
      style={styles.reset}
    />
  ) : (
    <Text style={styles.note}>{t("Default")}</Text>
  );
  // A book value of 17.6 is handed over as 18, and a missing one stays undefined.
  return (
    <TitledSlider title={title} note={note}>
      <SliderWrapper
        key={resets}
        {...slider}
        unsetValue={inBook && Math.round(inBook)}
        valueText={isStored ? undefined : "Default"}
        onStore={() => setStored(true)}
      />
    </TitledSlider>
  );
}

/**
 * Narrows the key so that it can index `textStyle`. A setting missing from this list gets no value
 * from the book.
 */
const isTextStyle = (key: string): key is keyof TextStyle =>
  ["fontSize", "letterSpacing", "paraSpacing"].includes(key);

interface TitledSliderProps {
  title: TextKey;
  /** Below the title. */
  note?: ReactNode;
  children: ReactNode;
}

/** For sliders whose value is not a reader setting. */
export function TitledSlider({ title, note, children }: TitledSliderProps) {
  const t = useT();
  return (
    <View style={styles.row}>
      <View style={styles.head}>
        <Text style={styles.title}>{t(title)}</Text>
        {note}
      </View>
      <View style={styles.control}>{children}</View>
    </View>
  );
}

export function sliderOf(key: NumberKey): SliderRowProps {
  // Only the title is renamed. The other columns, `mode` among them, pass through as slider props.
  const { optionTitle: title, ...slider } = rowOf(SliderList, key);
  return { title, ...slider };
}

/** Finds a setting's row in an option table. The tables call the key `mode`. */
export function rowOf<Row extends { mode: string }>(table: readonly Row[], key: Row["mode"]): Row {
  const row = table.find(({ mode }) => mode === key);
  // Fails loudly, so callers can use the row without a check.
  if (!row) throw new Error(`No table offers the setting ${key}`);
  return row;
}

const styles = StyleSheet.create({
  row: { flexDirection: "row", alignItems: "center", minHeight: 55, paddingVertical: 5 },
  head: { flex: 1, alignItems: "flex-start" },
  title: { fontSize: 16 },
  note: { fontSize: 13, opacity: 0.6 },
  reset: { paddingHorizontal: 0 },
  control: { width: "68%", flexShrink: 1, flexDirection: "row" },
});
