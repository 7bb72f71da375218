// The user's own services for notes, words and reading positions, on the app's stores.

import { KOReaderUtil } from "@/kit/integrations/koreaderUtil";
import { NoteSyncManager } from "@/kit/integrations/notes/noteSyncManager";
import { ServiceRecords } from "@/kit/integrations/serviceRecords";
import type { LookedUpWord } from "@/kit/integrations/words/wordService";
import { WordSyncManager } from "@/kit/integrations/words/wordSyncManager";
import type { Note } from "@/kit/records/records";
import { ConfigService } from "@/kit/settings/configService";
import { DatabaseService } from "../records/databaseService";
import { TokenService } from "../tokenService";

export const serviceRecords = new ServiceRecords(ConfigService, TokenService);
export const koreader = new KOReaderUtil(ConfigService, TokenService, DatabaseService);

/** For a note that has just been made. Nobody need wait for it, and it never rejects. */
export function exportNote(note: Note): Promise<void> {
  return new NoteSyncManager(DatabaseService, serviceRecords).syncNote(note, note.bookKey);
}

/** For a word that the dictionary has an entry for. Nobody need wait for it, and it never rejects. */
export async function exportWord({
  word,
  sentence,
  bookName,
  chapter,
  definition,
}: Required<LookedUpWord>): Promise<void> {
  const words = new WordSyncManager(serviceRecords);
  await Promise.all([
    words.syncWordToEudic(word, sentence),
    words.syncWordToAnki(word, sentence, bookName, chapter, definition),
    words.syncWordToMaiMemo(word),
  ]);
}
