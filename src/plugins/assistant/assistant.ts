// The two conversations about a book, one about its chapters and one about anything, and the question that is open.

import { createStore } from "zustand";
import type { AnswerMode, ChatMessage } from "@/kit/account/readerRequest";
import { ConfigService } from "@/kit/settings/configService";
import { isOn, setting } from "@/kit/settings/setting";
import { listAt, textAt } from "@/kit/util/dig";
import { getAnswerStream } from "@/services/account/readerApi";
import { fillPrompt } from "../answers/aiModels";
import type { AnswerCycle } from "../answers/answerCycle";
import { cleanText } from "../answers/cleanText";
import { fromOwnModel, fromServer } from "../answers/sources";

/**
 * Counts single messages, questions and answers alike, for each conversation. It limits only what
 * is saved: of 53 messages the last 50 are written, while the store and the next request still
 * hold all 53 until the history is loaded again.
 */
const KEPT = 50;
/**
 * The names under which the book's two histories are saved.
 */
const groups = { ask: "aiAskHistory", chat: "aiChatHistory" } as const;

/**
 * A question first joins its conversation, then goes through the cycle, and its answer joins once
 * it is complete. Both conversations share the one cycle, so only one answer can be under way, and
 * #asking tells whose it is.
 */
export class Assistant {
  readonly conversations;
  /** The conversation that asked last. */
  #asking: AnswerMode = "ask";

  constructor(
    private readonly bookKey: string,
    private readonly chapterText: () => string | Promise<string>,
    readonly cycle: AnswerCycle,
  ) {
    // Needs bookKey, which the parameter properties have already set when the constructor's body
    // runs.
    this.conversations = createStore(() => ({
      ask: this.#loadHistory("ask"),
      chat: this.#loadHistory("chat"),
    }));
  }

  /** False while an answer is under way. */
  send(mode: AnswerMode, question: string): boolean {
    if (!question.trim() || this.cycle.shown.getState().isRunning) return false;
    const before = this.conversations.getState()[mode];
    const last = before.at(-1);
    // A question that got no answer is asked again, not twice.
    if (last?.role !== "user" || last.content !== question) {
      // Has to come before #answer, which reads the history from the store and sends it with this
      // question as its last message.
      this.#saveHistory(mode, [...before, { role: "user", content: question }]);
    }
    // Not awaited. #answer sets #asking before its first await, so a stop right after this call
    // already finds the right conversation.
    void this.#answer(mode, question);
    return true;
  }

  retry(): void {
    // After a failure this question is still the last message, so send adds nothing and the same
    // history goes out again.
    const asked = this.conversations.getState()[this.#asking].findLast(({ role }) => role === "user");
    if (asked) this.send(this.#asking, asked.content);
  }

  /** Ends the answer under way, and keeps what has come of it. */
  stop(): void {
    const { isRunning, text } = this.cycle.shown.getState();
    if (!isRunning) return;
    // With no text yet, the conversation simply ends with the question, and asking it again does
    // not double it.
    if (text) this.#keepAnswer(this.#asking, text);
    this.cycle.reset();
  }

  clearHistory(mode: AnswerMode): void {
    // Without the reset, an answer still under way would be added to the emptied history. An
    // answer to the other conversation goes on.
    if (mode === this.#asking) this.cycle.reset();
    this.#saveHistory(mode, []);
  }

  async #answer(mode: AnswerMode, question: string): Promise<void> {
    this.#asking = mode;
    const history = this.conversations.getState()[mode];
    // The user's own model needs both the switch and the choice; otherwise the server answers.
    const isOwn =
      isOn("isEnableAIAssistance") && setting("defaultAIAssistance") === "custom-ai-assistance-plugin";
    const answer = await this.cycle.run(async (onPiece, signal) => {
      // Only questions about the chapter wait for its text; the chat goes out with none.
      const text = mode === "ask" ? cleanText(await this.chapterText()) : "";
      // The wait for the chapter may outlast the question, so a cancelled one ends here before any
      // request is made.
      if (signal.aborted) return undefined;
      const system = { role: "system", content: fillPrompt("aiAssistance", { text }) };
      const source = isOwn
        ? fromOwnModel("aiAssistance", [system, ...history])
        : fromServer((...stream) => getAnswerStream(text, question, history, mode, ...stream));
      return source(onPiece, signal);
    });
    // Half an answer stays in sight until the next question, but is neither kept nor sent again.
    if (!answer || answer.failure) return;
    // A run that was stopped must come back empty or with a failure, or the text that stop has
    // kept would be added a second time.
    this.#keepAnswer(mode, answer.text);
    this.cycle.reset();
  }

  #keepAnswer(mode: AnswerMode, content: string): void {
    // Read afresh, because the conversation may have changed since the question was sent.
    const history = this.conversations.getState()[mode];
    this.#saveHistory(mode, [...history, { role: "assistant", content }]);
  }

  /**
   * Saved data has no certain shape, so each message is rebuilt from its role and content alone,
   * and those without content are dropped.
   */
  #loadHistory(mode: AnswerMode): readonly ChatMessage[] {
    return listAt(ConfigService.getObjectConfig<unknown>(this.bookKey, groups[mode], []))
      .map((message) => ({ role: textAt(message, "role"), content: textAt(message, "content") }))
      .filter(({ content }) => content);
  }

  #saveHistory(mode: AnswerMode, messages: readonly ChatMessage[]): void {
    // setState merges, so the other conversation stays as it is.
    this.conversations.setState({ [mode]: messages });
    ConfigService.setObjectConfig(this.bookKey, messages.slice(-KEPT), groups[mode]);
  }
}
