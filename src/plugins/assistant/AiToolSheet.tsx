// The assistant: questions about the chapter or about anything, and their answers.

import { useEffect, useState } from "react";
import { StyleSheet, View } from "react-native";
import { useStore } from "zustand";
import { Button } from "@/components/base/Button";
import { useT } from "@/locales/i18n";
import type { ReadingSession } from "@/reader/session/readingSession";
import { ReaderSheetFrame } from "@/reader/sheets/ReaderSheetFrame";
import { toast } from "@/services/toast";
import { useReaderStore } from "@/stores/readerStore";
import { useAnswerCycle } from "../answers/answerCycle";
import { Markdown } from "../answers/markdown/Markdown";
import { ReportPicker, type ReportTarget } from "../answers/ReportPicker";
import { Assistant } from "./assistant";
import { Conversation } from "./Conversation";
import { chapterText } from "./chapterText";
import { handleExportChatHistory } from "./exportConversation";
import { QuestionBox } from "./QuestionBox";

export function AiToolSheet({ session }: { session: ReadingSession }) {
  const { book, screen } = session;
  const t = useT();
  const cycle = useAnswerCycle();
  // The initializer runs once, so one Assistant lives as long as the sheet and keeps the book key,
  // session and cycle of the first drawing. The chapter's text is passed as a function and is not
  // read until the assistant calls it.
  const [assistant] = useState(() => new Assistant(book.key, () => chapterText(session), cycle));
  const mode = useReaderStore((state) => state.aiToolMode);
  // Only the list of the current mode is selected; the bar, the export and clear all go by it.
  const messages = useStore(assistant.conversations, (all) => all[mode]);
  const [reported, setReported] = useState<ReportTarget | null>(null);
  // The effect does nothing but return its cleanup. When the sheet goes, the chapter's text is
  // dropped from the screen's state and the next opening starts with an empty draft in "ask".
  useEffect(
    () => () => {
      screen.setState({ chapterText: null });
      useReaderStore.setState({ aiToolDraft: "", aiToolMode: "ask" });
    },
    [screen],
  );

  // Clears the conversation of the current mode and leaves the other alone.
  const clear = () => {
    assistant.clearHistory(mode);
    toast.success(t("Deletion successful"));
  };
  const share = () => handleExportChatHistory(book.name, mode, messages);

  // The key on Conversation mounts it anew when the mode changes, so an expanded history does not
  // carry over to the other conversation. ReportPicker stands beside the frame, not in it, and is
  // there as long as a target is set.
  return (
    <>
      <ReaderSheetFrame
        name="aiToolSheet"
        title={t("AI assistant")}
        isTitleHidden
        height={700}
        isForm
        closesOnPressOutside
      >
        {messages.length > 0 && (
          <View style={styles.bar}>
            <Button kind="icon" icon="trash-2" label={t("Delete")} onPress={clear} />
            <Button kind="icon" icon="share" label={t("Export reading records")} onPress={share} />
          </View>
        )}
        <Conversation key={mode} assistant={assistant} mode={mode} onReport={setReported} />
        {/* Its code is there by the first question. */}
        <Markdown text="" />
        <QuestionBox assistant={assistant} mode={mode} />
      </ReaderSheetFrame>
      {reported && <ReportPicker target={reported} onClose={() => setReported(null)} />}
    </>
  );
}

const styles = StyleSheet.create({
  bar: { flexDirection: "row", justifyContent: "flex-end", paddingHorizontal: 12 },
});
