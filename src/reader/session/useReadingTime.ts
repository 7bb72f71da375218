// Counts the time in which a book is open in front of its reader. It is stored every minute: the app may be killed, and a
// computer that falls asleep over a book tells nobody.

import { useEffect } from "react";
import { ConfigService } from "@/kit/settings/configService";
import { ReadingTimeUtil } from "@/kit/settings/readingTimeUtil";
import { useManagerStore } from "@/stores/managerStore";

const MINUTE = 60_000;

// A window that closes goes to the background first.
const platform = { registerUnloadHandler: () => () => {}, longestSpan: 2 * MINUTE };

export function useReadingTime(bookKey: string): void {
  useEffect(() => {
    const time = new ReadingTimeUtil(ConfigService, platform);
    time.start(bookKey);
    const stop = useManagerStore.subscribe(({ appState }, { appState: before }) => {
      if (appState === before) return;
      if (appState === "background") time.commit();
      if (appState === "active" && before === "background") time.start(bookKey);
    });
    const beat = setInterval(() => {
      if (useManagerStore.getState().appState === "background") return;
      time.commit();
      time.start(bookKey);
    }, MINUTE);
    return () => {
      clearInterval(beat);
      stop();
      time.stop();
    };
  }, [bookKey]);
}
