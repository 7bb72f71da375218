// The user's own services for notes, words and reading positions, on the app's stores.

import { KOReaderUtil } from "@/kit/integrations/koreaderUtil";
import { NoteSyncManager, noteExporters } from "@/kit/integrations/notes/noteSyncManager";
import { type ServiceRecord, ServiceRecords } from "@/kit/integrations/serviceRecords";
import type { LookedUpWord } from "@/kit/integrations/words/wordService";
import { WordSyncManager, wordServices } from "@/kit/integrations/words/wordSyncManager";
import type { Note } from "@/kit/records/records";
import { ConfigService } from "@/kit/settings/configService";
import { isOn } from "@/kit/settings/setting";
import { reachServer } from "@/kit/util/serverAddress";
import { i18n } from "@/locales/i18n";
import { DatabaseService } from "../records/databaseService";
import { toast } from "../toast";
import { TokenService } from "../tokenService";

export const serviceRecords = new ServiceRecords(ConfigService, TokenService);
export const koreader = new KOReaderUtil(ConfigService, TokenService, DatabaseService);

const services = [...noteExporters.map((Exporter) => new Exporter(serviceRecords)), ...wordServices];

export const nameOfService = (recordKey: string): string =>
  services.find((service) => service.recordKey === recordKey)?.name ?? "KOReader";

/** Services whose last export has failed. */
const failing = new Set<string>();

/** Told once, until an export succeeds again: a reader who marks a page would hear it at every highlight. */
function tellOfFailure(service: string, hasArrived: boolean): void {
  if (hasArrived) failing.delete(service);
  if (hasArrived || failing.has(service)) return;
  failing.add(service);
  const values = { name: service, page: i18n.t("Thirdparty service") };
  toast.error(
    i18n.t("Nothing could be sent to {{name}}. Please check it in the settings, under {{page}}.", values),
    {
      duration: 6_000,
    },
  );
}

/** For a note that has just been made. Nobody need wait for it, and it never rejects. */
export function exportNote(note: Note): Promise<void> {
  const manager = new NoteSyncManager(DatabaseService, serviceRecords, tellOfFailure);
  return manager.syncNote(note, note.bookKey);
}

/**
 * Tries what the user has entered for a service, where that changes nothing there, and gives it as it is to be stored.
 * Rejects when the service does not take it.
 */
export async function checkService(recordKey: string, entered: ServiceRecord): Promise<ServiceRecord> {
  const { serverUrl } = entered;
  if (recordKey === "koReaderSyncConfig") {
    return reachServer(serverUrl ?? "", (address) =>
      koreader.verifyAndBuildKOReaderSyncConfig({ ...entered, serverUrl: address }),
    );
  }
  const service = services.find((known) => known.recordKey === recordKey);
  if (!serverUrl) return service?.check(entered).then(() => entered) ?? entered;
  return reachServer(serverUrl, async (address) => {
    const record = { ...entered, serverUrl: address };
    await service?.check(record);
    return record;
  });
}

/** Whether words that are looked up go to a service. */
export const exportsWords = (): boolean => wordServices.some(({ mode }) => isOn(mode));

/** For a word that has been looked up. Nobody need wait for it, and it never rejects. */
export async function exportWord({
  word,
  sentence,
  bookName,
  chapter,
  definition,
}: Required<LookedUpWord>): Promise<void> {
  const words = new WordSyncManager(serviceRecords, tellOfFailure);
  await Promise.all([
    words.syncWordToEudic(word, sentence),
    words.syncWordToAnki(word, sentence, bookName, chapter, definition),
    words.syncWordToMaiMemo(word),
  ]);
}
