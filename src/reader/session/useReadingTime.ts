// Counts the time in which a book is open in front of its reader.

import { useEffect } from "react";
import { ConfigService } from "@/kit/settings/configService";
import { ReadingTimeUtil } from "@/kit/settings/readingTimeUtil";
import { useManagerStore } from "@/stores/managerStore";

// A window that closes goes to the background first.
const platform = { registerUnloadHandler: () => () => {} };

export function useReadingTime(bookKey: string): void {
  useEffect(() => {
    const time = new ReadingTimeUtil(ConfigService, platform);
    time.start(bookKey);
    const stop = useManagerStore.subscribe(({ appState }, { appState: before }) => {
      if (appState === before) return;
      if (appState === "background") time.commit();
      if (appState === "active" && before === "background") time.start(bookKey);
    });
    return () => {
      stop();
      time.stop();
    };
  }, [bookKey]);
}
