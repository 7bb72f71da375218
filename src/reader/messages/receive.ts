// Dispatches the messages of the reader's web view to their handlers.

import {
  engineUnavailable,
  type MessageHandlers,
  type ReaderMessage,
  type ReadingSession,
} from "../session/readingSession";
import { aidMessages } from "./aids";
import { openingMessages } from "./opening";
import { pageMessages } from "./page";
import { positionMessages } from "./position";
import { selectionMessages } from "./selection";
import { speechMessages } from "./speech";

const handlers: MessageHandlers = {
  ...openingMessages,
  ...positionMessages,
  ...pageMessages,
  ...selectionMessages,
  ...speechMessages,
};

/** Ignores unknown messages. */
export async function receiveMessage(text: string, session: ReadingSession): Promise<void> {
  const message = parse(text);
  if (!message || session.isClosed) return;
  // A message without an event reports a failed script. Before the first book is open, that was the engine's own.
  const isStarting = session.stage === "loading" && !session.screen.getState().isLoaded;
  if (!message.event && isStarting) session.fail(engineUnavailable);
  if (!isKnown(message)) return;
  try {
    // Both tables can have a handler for the same event.
    for (const table of [handlers, aidMessages]) {
      await (table[message.event] as Handler | undefined)?.(message, session);
    }
  } catch (error) {
    console.error(`The message "${message.event}" failed`, error);
  }
}

type Handler = (message: ReaderMessage, session: ReadingSession) => void | Promise<void>;

function parse(text: string): { event?: unknown } | null {
  try {
    const value: unknown = JSON.parse(text);
    return typeof value === "object" ? value : null;
  } catch {
    return null;
  }
}

function isKnown(message: { event?: unknown }): message is ReaderMessage {
  const { event } = message;
  return typeof event === "string" && (Object.hasOwn(handlers, event) || Object.hasOwn(aidMessages, event));
}
