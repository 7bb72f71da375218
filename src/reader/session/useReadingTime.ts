// Measures the reading time. It is stored every minute, because an app that is killed or a computer that goes to sleep
// sends no event.

import { useEffect } from "react";
import { ConfigService } from "@/kit/settings/configService";
import { ReadingTimeUtil } from "@/kit/settings/readingTimeUtil";
import { useManagerStore } from "@/stores/managerStore";

const MINUTE = 60_000;

// No unload handler is needed: a closing window goes to the background first.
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
