// The selected word: its dictionary entry, and what an AI has to say about it.

import Ionicons from "@expo/vector-icons/Ionicons";
import { useCallback, useEffect, useState } from "react";
import { ScrollView, StyleSheet, useWindowDimensions, View } from "react-native";
import { useStore } from "zustand";
import { CircleAnimation } from "@/components/base/CircleAnimation";
import { Text } from "@/components/base/Text";
import { useAccent } from "@/components/base/themes";
import { OptionMenu } from "@/components/options/OptionMenu";
import type { DictionaryEntry } from "@/kit/account/readerReplies";
import { DictLangList } from "@/kit/languages/dictLangList";
import { ConfigService } from "@/kit/settings/configService";
import { setting } from "@/kit/settings/setting";
import { translateIfKnown, useT } from "@/locales/i18n";
import type { ReadingSession } from "@/reader/session/readingSession";
import { ReaderSheetFrame } from "@/reader/sheets/ReaderSheetFrame";
import { AnswerActions, AnswerWarning } from "../answers/AnswerActions";
import { AnswerStatus } from "../answers/AnswerStatus";
import { type AnswerCycle, useAnswerCycle } from "../answers/answerCycle";
import { cleanText } from "../answers/cleanText";
import { Markdown } from "../answers/markdown/Markdown";
import { ReportPicker } from "../answers/ReportPicker";
import { hasOwnDictionary, lookUpWord } from "./dictionary";
import { EntryBlock } from "./EntryBlock";
import { entryText } from "./entryTexts";
import { LanguageRow } from "./LanguageRow";
import { LookupFooter } from "./LookupFooter";
import { useDetectedLanguage, useSelectedText } from "./useSelection";

/**
 * The list opens with an entry of no language, ahead of the real ones.
 */
const sources = [{ label: "Please select", value: "" } as const, ...DictLangList];
/**
 * The target has just this one choice.
 */
const targets = [{ label: "Automatic", value: "auto" }] as const;

/**
 * The selected word and the source language decide what is looked up. The dictionary's entry comes
 * back through setEntry and the AI's text through the cycle, each in its own time, and Findings
 * shows whatever has come so far.
 */
export function DictionarySheet({ session }: { session: ReadingSession }) {
  const t = useT();
  const window = useWindowDimensions();
  // Cleaned once here, so the lookup, the detection and a report all use the same word.
  const word = cleanText(useSelectedText());
  const bookName = session.book.name;
  // A copy of the setting as it was on opening. Being state, a change of it draws the sheet again
  // and starts a new lookup.
  const [from, setFrom] = useState(() => setting("dictSourceLang"));
  const [entry, setEntry] = useState<DictionaryEntry | null>(null);
  // Holds the answer that is being reported; while it is empty the picker is closed.
  const [reported, setReported] = useState("");
  const cycle = useAnswerCycle();
  // Gets a new identity whenever the word, the language, the book or the cycle changes, and the
  // effect below then runs it again. The cycle therefore has to stay the same object between
  // renders, or each render would start another lookup. Findings uses the same function to try
  // again.
  const lookUp = useCallback(() => {
    // Clears the old entry first, even when there is no word, so that it does not stand beside the
    // next word's answer.
    setEntry(null);
    if (word) void lookUpWord({ word, from, bookName }, cycle, setEntry);
  }, [word, from, bookName, cycle]);
  // Before the detection, for a model that answers one after the other.
  useEffect(lookUp, [lookUp]);
  // Detection is asked for only when the language is automatic and the user has no dictionary of
  // their own.
  const detected = useDetectedLanguage(word, from === "auto" && !hasOwnDictionary());
  // A value that is not in the list shows as "Automatic". With French detected, the menu then
  // reads "Automatic (French)".
  const label = DictLangList.find(({ value }) => value === from)?.label ?? "Automatic";

  return (
    <>
      <ReaderSheetFrame
        name="dictionarySheet"
        title={t("Dictionary")}
        isTitleHidden
        height={window.height * 0.65}
      >
        <LanguageRow
          source={
            <OptionMenu
              title="Source language"
              isTitleHidden
              mode="dictSourceLang"
              valueList={sources}
              defaultValue={detected ? `${t(label)} (${translateIfKnown(detected)})` : label}
              handleSelect={(mode, value) => {
                // Both steps are needed: the setting is what the next opening starts from, and the
                // state is what makes this sheet look the word up again.
                ConfigService.setReaderConfig(mode, value);
                setFrom(value);
              }}
            />
          }
          target={
            <OptionMenu
              title="Target language"
              isTitleHidden
              mode="dictTargetLang"
              valueList={targets}
              defaultValue="Automatic"
              handleSelect={(mode, value) => ConfigService.setReaderConfig(mode, value)}
            />
          }
        />
        <Findings entry={entry} cycle={cycle} onRetry={lookUp} onReport={setReported} />
        {entry && <LookupFooter text={entryText(entry)} />}
      </ReaderSheetFrame>
      {reported !== "" && (
        <ReportPicker target={{ question: word, answer: reported }} onClose={() => setReported("")} />
      )}
    </>
  );
}

interface FindingsProps {
  entry: DictionaryEntry | null;
  cycle: AnswerCycle;
  onRetry: () => void;
  /**
   * Receives the answer's text, which opens the report picker.
   */
  onReport: (answer: string) => void;
}

/**
 * Subscribes to the answer here and not in the sheet, so that a growing text redraws only this
 * part and leaves the language menus alone.
 */
function Findings({ entry, cycle, onRetry, onReport }: FindingsProps) {
  const t = useT();
  const color = useAccent().text;
  const answer = useStore(cycle.shown);
  const { text, isRunning, failure } = answer;
  // The searching sign is for the time when there is nothing at all to show. A running answer, a
  // failure or an entry is enough to leave it, so a failed lookup reaches AnswerStatus and its way
  // to try again.
  if (!entry && !text && !isRunning && !failure) {
    return (
      <View style={styles.searching}>
        <CircleAnimation title={t("Searching, please wait...")} />
      </View>
    );
  }
  // The entry stands above the AI's text and may be missing while that text is already growing.
  // Copying, reporting and the warning wait until the answer has ended with some text; a text cut
  // short by a failure has them too.
  return (
    <ScrollView tabIndex={0} contentContainerStyle={styles.findings}>
      {entry && <EntryBlock entry={entry} />}
      <View style={styles.heading}>
        <Ionicons name="bulb-outline" size={18} color={color} />
        <Text isBold role="heading" style={[styles.title, { color }]}>
          {t("AI Encyclopedia")}
        </Text>
      </View>
      <Markdown text={text} isGrowing={isRunning} />
      <AnswerStatus answer={answer} onRetry={onRetry} />
      {text !== "" && !isRunning && (
        <View>
          <AnswerActions text={text} onReport={() => onReport(text)} />
          <AnswerWarning />
        </View>
      )}
    </ScrollView>
  );
}

const styles = StyleSheet.create({
  searching: { flex: 1, justifyContent: "center" },
  findings: { paddingHorizontal: 20, paddingBottom: 16, gap: 10 },
  heading: { flexDirection: "row", alignItems: "center", gap: 6, marginTop: 10 },
  title: { fontSize: 16 },
});
