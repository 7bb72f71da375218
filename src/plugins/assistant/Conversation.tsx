// The questions and answers of one conversation, with the answer that is growing at its end.

import { useTheme } from "expo-router/react-navigation";
import { memo, useRef, useState } from "react";
import { ScrollView, StyleSheet, View } from "react-native";
import { useStore } from "zustand";
import { Button } from "@/components/base/Button";
import type { AnswerMode } from "@/kit/account/readerRequest";
import { isOn } from "@/kit/settings/setting";
import { useT } from "@/locales/i18n";
import { AnswerActions, AnswerWarning } from "../answers/AnswerActions";
import { AnswerStatus } from "../answers/AnswerStatus";
import { Markdown } from "../answers/markdown/Markdown";
import type { ReportTarget } from "../answers/ReportPicker";
import type { Assistant } from "./assistant";
import { GradientText } from "./GradientText";

/**
 * Counts messages, not rounds: of 10 messages the first 4 are hidden, and the button speaks of 2
 * rounds.
 */
const SHOWN = 6;

/**
 * Each English sentence is also the key that is handed to t for its translation.
 */
const welcomes = {
  ask: "Hi there! What questions do you have about this chapter?",
  chat: "Hi there! I'm happy to help with any questions about reading or learning",
} as const;

interface ConversationProps {
  assistant: Assistant;
  mode: AnswerMode;
  onReport: (target: ReportTarget) => void;
}

export function Conversation({ assistant, mode, onReport }: ConversationProps) {
  const t = useT();
  const messages = useStore(assistant.conversations, (all) => all[mode]);
  // The answer in progress lives in the cycle, apart from the kept messages, until it is stored
  // among them.
  const answer = useStore(assistant.cycle.shown);
  const [isExpanded, setExpanded] = useState(false);
  const area = useRef<ScrollView>(null);
  // Counted from the kept messages alone, so a growing answer is shown in addition to the last six
  // and pushes none of them out.
  const hidden = Math.max(0, messages.length - SHOWN);
  const first = isExpanded ? 0 : hidden;
  // It stands where it will stay, so that nothing is drawn anew at its end.
  const all = answer.text ? [...messages, { role: "assistant", content: answer.text }] : messages;

  // Runs whenever the content changes its height. While an answer is awaited it scrolls down even
  // with manual scrolling on, so that the new question is in view. With nothing running, an
  // expanded history stays put, or opening it would jump straight to the end.
  const follow = () => {
    const isWaiting = answer.isRunning && !answer.text;
    const isFollowing = !isOn("isManualScroll") && (answer.isRunning || !isExpanded);
    if (isWaiting || isFollowing) area.current?.scrollToEnd({ animated: false });
  };

  return (
    <ScrollView
      ref={area}
      tabIndex={0}
      style={styles.area}
      contentContainerStyle={styles.messages}
      onContentSizeChange={follow}
    >
      {messages.length === 0 && !answer.isRunning && (
        <GradientText isBold style={styles.welcome}>
          {t(welcomes[mode])}
        </GradientText>
      )}
      {hidden > 0 && (
        <Button
          label={
            isExpanded
              ? t("Show fewer messages")
              : t("Show earlier messages ({{count}} rounds)", { count: Math.ceil(hidden / 2) })
          }
          onPress={() => setExpanded(!isExpanded)}
        />
      )}
      {all.slice(first).map(({ role, content }, at) => {
        // The place in the whole conversation, not in the visible part: with 4 hidden, the first
        // one shown has place 4. As the key it keeps a message's component when earlier ones are
        // unfolded, and when a growing answer is stored at the same place.
        const place = first + at;
        const isKept = place < messages.length;
        // Searched in the whole list, so the question is found even when it is among the hidden
        // messages. Without one it is empty.
        const question = all.slice(0, place).findLast((earlier) => earlier.role === "user")?.content ?? "";
        // Text left by an answer that has stopped without being kept is no longer growing, so it
        // is drawn to its end, but it gets no buttons.
        const isGrowing = !isKept && answer.isRunning;
        return (
          <Message
            key={String(place)}
            {...{ role, content, question, isGrowing }}
            onReport={isKept ? onReport : undefined}
          />
        );
      })}
      <AnswerStatus answer={answer} onRetry={() => assistant.retry()} />
      {messages.length > 0 && !answer.isRunning && <AnswerWarning />}
    </ScrollView>
  );
}

interface MessageProps {
  /**
   * "user" marks the reader's own message; any other value is drawn as an answer.
   */
  role: string;
  content: string;
  /** The last one before it. */
  question: string;
  isGrowing: boolean;
  /** Only a finished answer has its buttons. */
  onReport?: (target: ReportTarget) => void;
}

/**
 * The props are compared one by one, and the texts by value, so kept messages are not drawn again
 * with each piece of a growing answer. This needs an onReport that stays the same function, as the
 * state setter from AiToolSheet does.
 */
const Message = memo(function Message({ role, content, question, isGrowing, onReport }: MessageProps) {
  const { colors } = useTheme();
  const isOwn = role === "user";
  return (
    <View style={isOwn && [styles.bubble, { backgroundColor: colors.background }]}>
      <Markdown text={content} isGrowing={isGrowing} />
      {!isOwn && onReport && (
        <AnswerActions text={content} onReport={() => onReport({ question, answer: content })} />
      )}
    </View>
  );
});

const styles = StyleSheet.create({
  area: { flex: 1 },
  messages: { paddingHorizontal: 20, paddingVertical: 8, gap: 12 },
  welcome: { fontSize: 24, marginTop: 40 },
  bubble: {
    alignSelf: "flex-end",
    maxWidth: "85%",
    borderRadius: 16,
    borderBottomEndRadius: 2,
    paddingHorizontal: 14,
    paddingVertical: 8,
  },
});
