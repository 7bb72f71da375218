// The channel to the app: one JSON text a message.

import { type EngineErrorText, type EngineMessage, engineErrorTexts } from "./protocol";

declare global {
  interface Window {
    ReactNativeWebView?: { postMessage(text: string): void };
  }
}

export function post(message: EngineMessage): void {
  window.ReactNativeWebView?.postMessage(JSON.stringify(message));
}

/** A failure that the reader of the book is told about, in one of the texts that the app knows. */
export class BookError extends Error {
  constructor(
    readonly text: EngineErrorText,
    cause?: unknown,
  ) {
    super(cause instanceof Error ? cause.message : text);
    this.name = "BookError";
  }

  /** Every part has a copy of this class, and its errors are ours too. */
  static [Symbol.hasInstance](value: unknown): boolean {
    return value instanceof Error && value.name === "BookError";
  }
}

/** For what a book can do without where it is damaged. What the server did not give may come at the next try. */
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
