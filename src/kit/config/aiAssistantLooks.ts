// The AI assistant's sample questions, and the gradients behind its welcome message.

import type { TextKey } from "@/locales/textKey";

/** Sample questions: "ask" ones concern the open chapter, "chat" ones anything. */
export const SampleQuestion: readonly Readonly<{ mode: "ask" | "chat"; question: TextKey }>[] = [
  { mode: "ask", question: "Summarize this chapter for me" },
  { mode: "ask", question: "What are the key points of this chapter" },
  { mode: "chat", question: "Recommend me some books by Jules Verne" },
  { mode: "chat", question: "Explain Stoicism and its principles to me" },
];

/** The gradient for each accent theme: start and end colour, from left to right. */
export const AiThemeColor = {
  default: ["#5c44b7", "#fdb4af"],
  blue: ["#0d87fd", "#31e2ef"],
  yellow: ["#ff7e72", "#ffd97d"],
  green: ["#06cbfb", "#8cfca1"],
  eink: ["#000000", "#cccccc"],
} as const;
