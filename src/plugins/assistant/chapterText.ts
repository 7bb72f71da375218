import type { ReadingSession } from "@/reader/session/readingSession";

/** Milliseconds. */
const PATIENCE = 30_000;

/** The chapter's text, which the engine brings a moment after the assistant has opened. */
export function chapterText({ screen }: Pick<ReadingSession, "screen">): Promise<string> {
  return new Promise((resolve, reject) => {
    const look = () => {
      const { chapterText: text } = screen.getState();
      if (text === null) return;
      clearTimeout(late);
      stop();
      resolve(text);
    };
    const stop = screen.subscribe(look);
    const late = setTimeout(() => {
      stop();
      reject(new Error("The chapter's text did not come"));
    }, PATIENCE);
    look();
  });
}
