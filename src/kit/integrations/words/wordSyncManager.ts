// Sends a word that was looked up to the vocabulary services that are switched on. What fails goes to the log.

import { isOn } from "@/kit/settings/setting";
import { createQueue } from "@/kit/util/serialQueue";
import { type OnOutcome, ServiceLink } from "../serviceLink";
import type { ServiceRecords } from "../serviceRecords";
import { anki } from "./anki";
import { eudic } from "./eudic";
import { maimemo } from "./maimemo";
import type { LookedUpWord, Remember, WordService } from "./wordService";

/**
 * The sync methods of `WordSyncManager` name their service themselves, so an entry added here is
 * not sent any words until a method there passes it to `send`.
 */
export const wordServices: readonly WordService[] = [eudic, anki, maimemo];

/**
 * Shared by all managers because it belongs to the module. The whole `send` runs inside the turn,
 * so the record is read when the turn comes, not when the word is queued.
 */
const notepadTurn = createQueue();

export class WordSyncManager {
  constructor(
    private readonly records: ServiceRecords,
    private readonly onOutcome: OnOutcome = () => {},
  ) {}

  syncWordToEudic(word: string, sentence: string): Promise<void> {
    return this.send(eudic, { word, sentence });
  }

  syncWordToAnki(
    word: string,
    sentence: string,
    bookName: string,
    chapter: string,
    definition = "",
  ): Promise<void> {
    return this.send(anki, { word, sentence, bookName, chapter, definition });
  }

  syncWordToMaiMemo(word: string): Promise<void> {
    return notepadTurn(() => this.send(maimemo, { word }));
  }

  /**
   * Ends without an outcome if the service is switched off or its record is absent or unreadable.
   * Past that point `onOutcome` is told the result, also when the record lacks something.
   */
  private async send({ name, mode, recordKey, lack, send }: WordService, found: LookedUpWord): Promise<void> {
    if (!isOn(mode, this.records.settings)) return;
    // The link for this log line gets an empty record, since the real one could not be read. The
    // handler yields nothing, so a failed read ends at the next check.
    const record = await this.records
      .read(recordKey)
      .catch((error) => new ServiceLink(name, {}).log(`Failed to read ${recordKey}:`, error));
    if (!record) return;
    const link = new ServiceLink(name, record);
    const lacking = lack(record);
    if (lacking) link.log(`Sync skipped: ${lacking}`, { hasConfig: true });
    const remember: Remember = (field, id) => this.records.remember(recordKey, record, field, id);
    // A record that lacks something counts as not arrived, and the service is not called. A
    // rejection becomes false, so callers need not catch it.
    const hasArrived =
      !lacking &&
      (await send(found, record, remember).catch((error) => {
        link.log("Sync error for word:", found.word, error);
        return false;
      }));
    this.onOutcome(name, hasArrived);
  }
}
