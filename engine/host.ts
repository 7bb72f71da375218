// The message channel to the app: each message is a JSON text.

import { type EngineErrorText, type EngineMessage, engineErrorTexts } from "./protocol";

declare global {
  interface Window {
    ReactNativeWebView?: { postMessage(text: string): void };
  }
}

export function post(message: EngineMessage): void {
  window.ReactNativeWebView?.postMessage(JSON.stringify(message));
}

/** An error with a message for the user: one of the texts that the app can translate. */
export class BookError extends Error {
  constructor(
    readonly text: EngineErrorText,
    cause?: unknown,
  ) {
    super(cause instanceof Error ? cause.message : text);
    this.name = "BookError";
  }

  /** Each part is a bundle with its own copy of this class; `instanceof` accepts all copies. */
  static [Symbol.hasInstance](value: unknown): boolean {
    return value instanceof Error && value.name === "BookError";
  }
}

/** Replaces a damaged part of a book. A network error is passed on instead, since the next attempt may succeed. */
export function unlessAway<T>(instead: () => T): (error: unknown) => T {
  return (error) => {
    if (error instanceof BookError && error.text === engineErrorTexts.notFound) throw error;
    return instead();
  };
}

export function postError(error: unknown): void {
  const message = error instanceof BookError ? error.text : engineErrorTexts.damaged;
  post({ event: "error", error: error instanceof Error ? error.message : String(error), message });
}
