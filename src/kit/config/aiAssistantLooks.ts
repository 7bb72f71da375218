// What the AI assistant offers to ask, and the colours behind its welcome.

/** "ask" is about the chapter, "chat" about anything. */
export const SampleQuestion: readonly Readonly<{ mode: "ask" | "chat"; question: string }>[] = [
  { mode: "ask", question: "Summarize this chapter for me" },
  { mode: "ask", question: "What are the key points of this chapter" },
  { mode: "chat", question: "Recommend me some books by Jules Verne" },
  { mode: "chat", question: "Explain Stoicism and its principles to me" },
];

/** By accent theme: start and end of a gradient from left to right. */
export const AiThemeColor = {
  default: ["#5c44b7", "#fdb4af"],
  blue: ["#0d87fd", "#31e2ef"],
  yellow: ["#ff7e72", "#ffd97d"],
  green: ["#06cbfb", "#8cfca1"],
  eink: ["#000000", "#cccccc"],
} as const;
