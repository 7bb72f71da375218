// Readwise: each note is one highlight.

import { timeOfKey } from "@/kit/records/recordKey";
import type { Note } from "@/kit/records/records";
import { ServiceLink } from "../serviceLink";
import type { ServiceRecord } from "../serviceRecords";
import { dateOf, type NoteExport, NoteExporter } from "./noteExporter";

/** Readwise refuses a highlight that has more characters than these. */
const LONGEST = { text: 8_191, title: 511, author: 1_024 };

/**
 * Needs no lookup before sending: title and author travel with each highlight, so one request per
 * note is enough.
 */
export class ReadwiseSync extends NoteExporter {
  readonly name = "Readwise";
  protected readonly mode = "isEnableReadwiseSync";
  readonly recordKey = "readwiseSyncConfig";
  static readonly API_BASE = "https://readwise.io/api/v2";

  protected link(record: ServiceRecord): ServiceLink {
    return new ServiceLink(this.name, record, ReadwiseSync.API_BASE, {
      Authorization: `Token ${record.accessToken}`,
    });
  }

  protected override about({ note }: NoteExport): string {
    return ` (text: "${(note.text ?? "").slice(0, 50)}...")`;
  }

  /**
   * Asks only whether the token holds, and adds no highlight. A refusal is thrown by expect.
   */
  override async check(record: ServiceRecord): Promise<unknown> {
    const link = this.link(record);
    return link.expect(await link.call("GET", "/auth/"), "The token was refused", "Readwise API error");
  }

  protected async send(link: ServiceLink, { note, bookName, author }: NoteExport) {
    // Takes the number at the start of the chapter's name: "12. Home" gives 12, while "Chapter 12"
    // gives NaN. NaN has to be left out below, since JSON would turn it into null.
    const location = Number.parseInt(note.chapter, 10);
    const highlight = {
      text: (note.text ?? "").slice(0, LONGEST.text),
      title: bookName.slice(0, LONGEST.title),
      author: (author || "Unknown").slice(0, LONGEST.author),
      source_type: "veldo-reader",
      category: "books",
      highlighted_at: timeOf(note),
      ...(note.notes && { note: note.notes.slice(0, LONGEST.text) }),
      ...(!Number.isNaN(location) && { location_type: "order", location }),
    };
    link.expect(
      await link.call("POST", "/highlights/", { highlights: [highlight] }),
      `Failed to sync highlight for book "${bookName}"`,
      "Readwise API error",
    );
    return true;
  }
}

/** A note's key is the moment at which it was made. */
function timeOf(note: Note): string {
  const made = new Date(timeOfKey(note.key));
  // The key's time is used only if its local year agrees with the note's own date; otherwise that
  // date at midnight UTC is sent. A key that gives no valid time has the year NaN, which equals
  // nothing, so toISOString is not reached, where it would throw.
  return made.getFullYear() === note.date.year ? made.toISOString() : `${dateOf(note)}T00:00:00Z`;
}
