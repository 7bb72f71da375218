// The place that read-aloud reached while the app was in the background. The book goes there when it is in front again, or
// opened the next time.

import { ConfigService } from "@/kit/settings/configService";
import { useReaderStore } from "@/stores/readerStore";
import type { TtsLocation } from "../bridge/webViewUtil";

const store = "ttsLocation";

/** While the user only looks at a note, an earlier place has to wait. */
export function listeningPlace(bookKey: string): TtsLocation | undefined {
  const place = ConfigService.getObjectConfig<TtsLocation | null>(bookKey, store, null);
  const { visit } = useReaderStore.getState();
  return !place || (visit && (place.timestamp ?? 0) < visit.since) ? undefined : place;
}

/** Going there would undo a jump. */
export function forgetListeningPlace(bookKey: string): void {
  if (ConfigService.getObjectConfig(bookKey, store, null)) ConfigService.deleteObjectConfig(bookKey, store);
}
