// Where a question is put: some to choose from, a field, the two kinds of conversation, and the button that sends.

import Ionicons from "@expo/vector-icons/Ionicons";
import { useTheme } from "expo-router/react-navigation";
import { useState } from "react";
import { Keyboard, ScrollView, StyleSheet, View } from "react-native";
import { useStore } from "zustand";
import { Button } from "@/components/base/Button";
import { Text } from "@/components/base/Text";
import { Touchable } from "@/components/base/Touchable";
import { SheetTextField } from "@/components/sheets/SheetTextField";
import { sendOnEnter } from "@/device/screen/enterKey";
import type { AnswerMode } from "@/kit/account/readerRequest";
import { SampleQuestion } from "@/kit/config/aiAssistantLooks";
import { useT } from "@/locales/i18n";
import { useReaderStore } from "@/stores/readerStore";
import type { Assistant } from "./assistant";
import { GradientText } from "./GradientText";

/**
 * The order here is the order of the tabs. Each id is an AnswerMode and goes as it stands to
 * setAiToolMode, and each title is an English text that t translates when the tab is drawn.
 */
const modes = [
  { id: "ask", title: "Reading Assistant", icon: "bookmark-outline" },
  { id: "chat", title: "Chat Assistant", icon: "bulb-outline" },
] as const;

/**
 * Looked up by mode, so every mode needs an entry here.
 */
const placeholders = {
  ask: "Ask anything about this chapter",
  chat: "Ask anything about reading or learning",
} as const;

/**
 * The mode comes in from the parent, and a press on a tab only writes the new one to the reader
 * store. The typed text does not depend on the mode, so a question begun under one tab can be sent
 * under the other.
 */
export function QuestionBox({ assistant, mode }: { assistant: Assistant; mode: AnswerMode }) {
  const t = useT();
  const { colors } = useTheme();
  // The draft is read once, when the box is first drawn. Later changes of aiToolDraft do not
  // overwrite what the user is typing.
  const [input, setInput] = useState(() => useReaderStore.getState().aiToolDraft);
  // Selects only the flag, so the box is not drawn again for each piece of text that an answer
  // gains.
  const isRunning = useStore(assistant.cycle.shown, (answer) => answer.isRunning);
  const outline = { borderColor: colors.notification };
  // Trims first, so "  Why? " goes out as "Why?". The field is emptied only when the assistant
  // takes the question: a blank one, or one sent while an answer is running, stays in the field.
  // The result also tells the button below whether to put the keyboard away.
  const send = () => {
    const isSent = assistant.send(mode, input.trim());
    if (isSent) setInput("");
    return isSent;
  };

  // A sample goes straight to the assistant in the user's language and leaves the typed text
  // alone. The round button has two roles: during an answer it stops it and touches neither field
  // nor keyboard, otherwise it sends and closes the keyboard only if the question was taken.
  return (
    <View style={styles.box}>
      <ScrollView horizontal showsHorizontalScrollIndicator={false} contentContainerStyle={styles.samples}>
        {SampleQuestion.filter((sample) => sample.mode === mode).map(({ question }) => (
          <Button
            key={question}
            label={t(question)}
            color={colors.text}
            disabled={isRunning}
            style={[styles.outlined, outline]}
            onPress={() => assistant.send(mode, t(question))}
          />
        ))}
      </ScrollView>
      <SheetTextField
        multiline
        numberOfLines={2}
        value={input}
        placeholder={t(placeholders[mode])}
        onChangeText={setInput}
        autoCapitalize="sentences"
        {...sendOnEnter(send)}
        style={styles.field}
      />
      <View style={styles.row}>
        <View role="tablist" style={styles.modes}>
          {modes.map(({ id, title, icon }) => {
            const isCurrent = id === mode;
            // Both components take the same props, so the choice changes nothing but the colouring
            // of the current tab's title.
            const Label = isCurrent ? GradientText : Text;
            return (
              <Touchable
                key={id}
                role="tab"
                aria-label={t(title)}
                aria-selected={isCurrent}
                style={[styles.mode, styles.outlined, isCurrent ? { borderColor: colors.text } : outline]}
                onPress={() => useReaderStore.getState().setAiToolMode(id)}
              >
                <Ionicons name={icon} size={15} color={colors.text} />
                <Label isBold={isCurrent} numberOfLines={1} style={styles.label}>
                  {t(title)}
                </Label>
              </Touchable>
            );
          })}
        </View>
        <Button
          kind="icon"
          icon={<Ionicons name={isRunning ? "square" : "paper-plane"} size={20} color={colors.text} />}
          label={t(isRunning ? "Stop" : "Send")}
          onPress={() => (isRunning ? assistant.stop() : send() && Keyboard.dismiss())}
        />
      </View>
    </View>
  );
}

/**
 * A tab's radius of 22 is half its least height of 44, which gives round ends. Tabs and labels may
 * shrink, so long translated titles are cut to one line instead of pushing the send button out of
 * the row.
 */
const styles = StyleSheet.create({
  box: { gap: 8, paddingHorizontal: 16, paddingVertical: 10 },
  samples: { gap: 8 },
  outlined: { borderWidth: 1 },
  field: { maxHeight: 120, textAlignVertical: "top" },
  row: { flexDirection: "row", gap: 4 },
  modes: { flex: 1, flexDirection: "row", gap: 6 },
  mode: {
    flexDirection: "row",
    flexShrink: 1,
    alignItems: "center",
    gap: 4,
    minHeight: 44,
    borderRadius: 22,
    paddingHorizontal: 10,
  },
  label: { flexShrink: 1, fontSize: 13 },
});
