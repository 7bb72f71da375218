// Sends a new note to every note service that is switched on. What fails goes to the log.

import type { Book, Note } from "@/kit/records/records";
import type { OnOutcome } from "../serviceLink";
import type { ServiceRecords } from "../serviceRecords";
import { ImaSync } from "./imaSync";
import type { NoteExporter } from "./noteExporter";
import { NotionSync } from "./notionSync";
import { ReadwiseSync } from "./readwiseSync";
import { SiyuanSync } from "./siyuanSync";
import { YuqueSync } from "./yuqueSync";

interface Books {
  getRecord(key: string, table: "books"): Promise<Book | null>;
}

/** A new service is one module and its class here. */
export const noteExporters = [NotionSync, YuqueSync, ReadwiseSync, ImaSync, SiyuanSync];

export class NoteSyncManager {
  constructor(
    private readonly database: Books,
    private readonly records: ServiceRecords,
    private readonly onOutcome: OnOutcome = () => {},
  ) {}

  /**
   * The exporters are made anew on each call, so a switch counts as it stands at that moment.
   * Notes of one book still go in order, because their queues live in a map outside the instances.
   */
  getEnabledServices(): NoteExporter[] {
    return noteExporters
      .map((Exporter) => new Exporter(this.records))
      .filter((service) => service.isEnabled());
  }

  /** Never rejects. */
  async syncNote(note: Note, bookKey: string): Promise<void> {
    const services = this.getEnabledServices();
    // With no service on, the database is not asked and no outcome is reported.
    if (services.length === 0) return;
    // Without a book the note is still sent, under the name "Unknown Book" and with an empty
    // author.
    const book = await this.bookOf(bookKey || note.bookKey);
    const bookName = book?.name || "Unknown Book";
    const subject = `for book "${bookName}" (noteId: ${note.key || "unknown"})`;
    // The services run side by side. Each callback turns its own error into false, so one failure
    // cannot cut the others short, and `arrived` keeps the order of `services`: [true, false]
    // means that the second one failed.
    const arrived = await Promise.all(
      services.map(async (service) => {
        try {
          if (await service.syncNote(note, bookName, book?.author || "")) return true;
          console.error(`[NoteSync] ${service.name} sync returned false ${subject}`);
        } catch (error) {
          console.error(`[NoteSync] ${service.name} sync threw an error ${subject}:`, error);
        }
        return false;
      }),
    );
    // Reached once the slowest service is done; successes are reported as well as failures.
    for (const [at, { name }] of services.entries()) this.onOutcome(name, arrived[at] ?? false);
    const failed = services.filter((_, at) => !arrived[at]).map(({ name }) => name);
    if (failed.length > 0)
      console.error(`[NoteSync] Sync failed for services: ${failed.join(", ")} | book: "${bookName}"`);
  }

  /**
   * A failed lookup counts as no book, so it does not stop the note.
   */
  private async bookOf(key: string): Promise<Book | null> {
    try {
      return key ? await this.database.getRecord(key, "books") : null;
    } catch (error) {
      console.error(`[NoteSync] Failed to resolve book info for key: ${key}`, error);
      return null;
    }
  }
}
