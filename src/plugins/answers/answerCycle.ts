// One answer at a time for a sheet. Its pieces are collected and shown a few times a second; an answer that was given
// up is no longer asked for, and nothing of it is shown.

import { useEffect, useState } from "react";
import { createStore } from "zustand";
import type { StreamPiece } from "@/kit/account/exchange";
import { i18n } from "@/locales/i18n";

const REFRESH = 150;

/** What the user has to add before there can be an answer. */
export type Lack = "account" | "model";

/** Streams an answer. If that fails, it resolves with the reason in the user's language. */
export type Source = (
  onPiece: (piece: StreamPiece) => void,
  signal: AbortSignal,
) => Promise<string | { reason: string; lack: Lack } | undefined>;

export interface Answer {
  text: string;
  /** True before the first text arrives, too. */
  isRunning: boolean;
  failure: string;
  lack?: Lack;
}

const none: Answer = { text: "", isRunning: false, failure: "" };

export class AnswerCycle {
  readonly shown = createStore<Answer>(() => none);
  #current = new AbortController();

  /** Aborts the current request and clears the answer. The returned signal aborts at the next reset. */
  reset(): AbortSignal {
    this.#current.abort();
    this.#current = new AbortController();
    this.shown.setState(none);
    return this.#current.signal;
  }

  /** Resolves with the complete answer, or with null if it was aborted. */
  async run(source: Source, signal = this.reset()): Promise<Answer | null> {
    if (signal.aborted) return null;
    let buffer = "";
    this.shown.setState({ ...none, isRunning: true });
    const timer = setInterval(() => {
      const text = buffer.trimStart();
      if (text !== this.shown.getState().text) this.shown.setState({ text });
    }, REFRESH);
    signal.addEventListener("abort", () => clearInterval(timer));
    const unknown = i18n.t("An error occurred while processing your request");
    const failure = await source(({ text }) => {
      buffer += text;
    }, signal).catch((error) => {
      console.error("No answer could be had", error);
      return unknown;
    });
    clearInterval(timer);
    if (signal.aborted) return null;
    const text = buffer.trim();
    const { reason, lack } = typeof failure === "object" ? failure : { reason: failure };
    const answer: Answer = { text, isRunning: false, failure: reason || (text ? "" : unknown), lack };
    this.shown.setState(answer);
    return answer;
  }
}

/** Aborts the answer when the sheet closes. */
export function useAnswerCycle(): AnswerCycle {
  const [cycle] = useState(() => new AnswerCycle());
  useEffect(() => () => void cycle.reset(), [cycle]);
  return cycle;
}
