// The selected passage and its translation.

import { useTheme } from "expo-router/react-navigation";
import { useCallback, useEffect, useRef, useState } from "react";
import { ScrollView, StyleSheet } from "react-native";
import { useStore } from "zustand";
import { Button } from "@/components/base/Button";
import { Text } from "@/components/base/Text";
import { SearchablePickerSheet } from "@/components/sheets/SearchablePickerSheet";
import { ConfigService } from "@/kit/settings/configService";
import { isOn } from "@/kit/settings/setting";
import { translateIfKnown, useT } from "@/locales/i18n";
import { ReaderSheetFrame } from "@/reader/sheets/ReaderSheetFrame";
import { AnswerStatus } from "../answers/AnswerStatus";
import { type AnswerCycle, useAnswerCycle } from "../answers/answerCycle";
import { cleanText } from "../answers/cleanText";
import { WebLink } from "../answers/WebLink";
import { LanguageRow } from "./LanguageRow";
import { LookupFooter } from "./LookupFooter";
import { chosenEngine, type LanguagePair } from "./translation";
import { useDetectedLanguage, useSelectedText } from "./useSelection";

/**
 * Shows the selected passage, lets the reader change either language and shows the translation
 * below as it arrives. The engine is picked when the sheet mounts, and the language pair is state
 * that begins with the engine's saved choice. A new pair makes a new translate callback, whose
 * effect starts the request again; retrying uses the same callback. The answer travels through the
 * cycle's store, to which the lower part subscribes.
 */
type Side = keyof LanguagePair;

const sideTitles = { source: "Source language", target: "Target language" } as const;

export function TranslationSheet() {
  const t = useT();
  const { colors } = useTheme();
  const selectedText = useSelectedText();
  const text = cleanText(selectedText);
  // The function is passed as the state's initialiser, so a later change of settings does not swap
  // the engine under a pair that holds its codes.
  const [engine] = useState(chosenEngine);
  const [pair, setPair] = useState(engine.start);
  const [picking, setPicking] = useState<Side | null>(null);
  // Detection runs only for the account server with the source "Automatic". Picking a source
  // language switches it off and takes the detected name off the button again.
  const detected = useDetectedLanguage(text, !!engine.isServer && pair.source === "Automatic");
  const cycle = useAnswerCycle();
  const translate = useCallback(() => {
    if (text) void cycle.run(engine.translate(text, pair));
  }, [cycle, engine, text, pair]);
  // Runs on opening and again when the text or the pair changes, so the picker only has to set the
  // pair.
  useEffect(translate, [translate]);

  const button = (side: Side, addition = "") => {
    // A code that the engine's list lacks is shown as it is, and an empty name becomes
    // "Automatic".
    const name = engine.languages.find(({ value }) => value === pair[side])?.label ?? pair[side];
    const label = translateIfKnown(name || "Automatic") + addition;
    return (
      <Button
        label={label}
        aria-label={`${t(sideTitles[side])}: ${label}`}
        color={colors.text}
        style={styles.language}
        onPress={() => setPicking(side)}
      />
    );
  };
  // Entries with an empty value are left out, so the picker offers only real codes or names.
  const picker = (side: Side) => ({
    title: sideTitles[side],
    items: engine.languages.flatMap(({ value, label }) =>
      value ? [{ id: value, label: translateIfKnown(label) }] : [],
    ),
    current: pair[side],
    // Keeps the choice for the next opening under the engine's own setting keys, so that a
    // plugin's codes do not overwrite the language names of the other engines.
    onSelect({ id }: { id: string }) {
      ConfigService.setReaderConfig(engine.settings[side], id);
      setPair({ ...pair, [side]: id });
    },
  });

  return (
    <>
      <ReaderSheetFrame name="translationSheet" title={t("Translate")} isTitleHidden height={480}>
        <ScrollView tabIndex={0} style={[styles.original, { backgroundColor: colors.background }]}>
          <Text selectable style={[styles.text, styles.inset]}>
            {selectedText}
          </Text>
        </ScrollView>
        <LanguageRow
          source={button("source", detected && ` (${translateIfKnown(detected)})`)}
          target={button("target")}
        />
        <Translation cycle={cycle} onRetry={translate} />
      </ReaderSheetFrame>
      {picking && <SearchablePickerSheet config={picker(picking)} onClose={() => setPicking(null)} />}
    </>
  );
}

/**
 * Subscribing here instead of in the sheet means that an arriving piece does not render the
 * passage and the language buttons again. The answer is split with a capturing group, which keeps
 * the web addresses among the parts; a full stop or comma right after an address stays outside it.
 */
function Translation({ cycle, onRetry }: { cycle: AnswerCycle; onRetry: () => void }) {
  const answer = useStore(cycle.shown);
  const area = useRef<ScrollView>(null);
  // Scrolls to the end as the content grows, but only during a running answer, so that a finished
  // text stays where the reader has scrolled it.
  const follow = () =>
    answer.isRunning && !isOn("isManualScroll") && area.current?.scrollToEnd({ animated: false });
  return (
    <>
      <ScrollView
        ref={area}
        tabIndex={0}
        style={styles.area}
        contentContainerStyle={styles.output}
        onContentSizeChange={follow}
      >
        {answer.text !== "" && (
          <Text selectable style={styles.text}>
            {answer.text.split(/(https?:\/\/[^\s<>"]*[^\s<>".,;:!?)])/).map((part, place) => (
              <WebLink key={String(place)} href={part}>
                {part}
              </WebLink>
            ))}
          </Text>
        )}
        <AnswerStatus answer={answer} onRetry={onRetry} />
      </ScrollView>
      <LookupFooter text={answer.text} />
    </>
  );
}

const styles = StyleSheet.create({
  original: { flexGrow: 0, maxHeight: 120, marginHorizontal: 20, marginBottom: 4, borderRadius: 10 },
  inset: { padding: 12 },
  text: { fontSize: 16 },
  language: { flexShrink: 1 },
  area: { flex: 1 },
  output: { paddingHorizontal: 20, paddingVertical: 8, gap: 10 },
});
