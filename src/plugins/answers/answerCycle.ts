// One answer at a time for a sheet. Its pieces are collected and shown a few times a second; an answer that was given
// up is no longer asked for, and nothing of it is shown.

import { useEffect, useState } from "react";
import { createStore } from "zustand";
import type { StreamPiece } from "@/kit/account/exchange";
import { i18n } from "@/locales/i18n";

const REFRESH = 150;

/** What the user can add, so that answers come. */
export type Lack = "account" | "model";

/** Brings an answer, and gives the reason when that failed, in the user's language. */
export type Source = (
  onPiece: (piece: StreamPiece) => void,
  signal: AbortSignal,
) => Promise<string | { reason: string; lack: Lack } | undefined>;

export interface Answer {
  text: string;
  /** With no text yet, the sheet is waiting. */
  isRunning: boolean;
  failure: string;
  lack?: Lack;
}

const none: Answer = { text: "", isRunning: false, failure: "" };

export class AnswerCycle {
  readonly shown = createStore<Answer>(() => none);
  #current = new AbortController();

  /** Gives up what is going on and empties the display. The signal tells when that happens next. */
  reset(): AbortSignal {
    this.#current.abort();
    this.#current = new AbortController();
    this.shown.setState(none);
    return this.#current.signal;
  }

  /** Gives the answer at its end; null when it was given up. */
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

/** Closing the sheet drops the answer. */
export function useAnswerCycle(): AnswerCycle {
  const [cycle] = useState(() => new AnswerCycle());
  useEffect(() => () => void cycle.reset(), [cycle]);
  return cycle;
}
