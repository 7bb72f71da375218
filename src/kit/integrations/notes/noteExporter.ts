// What the exporters of notes share: their switch and record, their order, and a note as markdown.

import type { Note } from "@/kit/records/records";
import type { SwitchKey } from "@/kit/settings/readerSettings";
import { isOn } from "@/kit/settings/setting";
import { createQueue, type SerialQueue } from "@/kit/util/serialQueue";
import { ServiceLink } from "../serviceLink";
import type { ServiceRecord, ServiceRecords } from "../serviceRecords";

export interface NoteExport {
  note: Note;
  bookName: string;
  author: string;
}

/** A book has one page at a service, made once and sometimes written back whole: its notes go one after the other. */
const lines = new Map<string, SerialQueue>();

export abstract class NoteExporter {
  abstract readonly name: string;
  protected abstract readonly mode: SwitchKey;
  abstract readonly recordKey: string;

  constructor(private readonly records: ServiceRecords) {}

  protected abstract link(record: ServiceRecord): ServiceLink;
  /** False, or a rejection, when the note has not arrived. */
  protected abstract send(link: ServiceLink, sent: NoteExport, record: ServiceRecord): Promise<boolean>;

  /** Rejects when the service does not take the record. Changes nothing there. */
  async check(_record: ServiceRecord): Promise<unknown> {
    return undefined;
  }

  /** Follows the book's name in the line that tells of a failure. */
  protected about(_sent: NoteExport, _record: ServiceRecord): string {
    return "";
  }

  isEnabled(): boolean {
    return isOn(this.mode, this.records.settings);
  }

  async getConfig(): Promise<ServiceRecord | undefined> {
    const link = new ServiceLink(this.name, {});
    try {
      const record = await this.records.read(this.recordKey);
      if (Object.keys(record).length > 0) return record;
      link.log(`${this.recordKey} is empty or not set`);
    } catch (error) {
      link.log(`Failed to read ${this.recordKey}:`, error);
    }
  }

  /** Whether the note has reached the service. Never rejects. */
  syncNote(note: Note, bookName: string, author = ""): Promise<boolean> {
    const key = `${this.name} ${bookName}`;
    const inTurn = lines.get(key) ?? createQueue();
    lines.set(key, inTurn);
    return inTurn(async () => {
      const record = this.isEnabled() && (await this.getConfig());
      if (!record) return false;
      const [link, sent] = [this.link(record), { note, bookName, author }];
      return this.send(link, sent, record).catch((error) => {
        link.log(`Sync failed for book "${bookName}"${this.about(sent, record)}:`, error);
        return false;
      });
    });
  }
}

export function dateOf({ date }: Note): string {
  return [date.year, ...[date.month, date.day].map((part) => String(part).padStart(2, "0"))].join("-");
}

/** A rule, the chapter, the quoted text, the comment and the date. */
export function noteMarkdown(
  note: Note,
  commentPrefix = "📝 ",
  dateLine = `*Added on ${dateOf(note)}*\n\n`,
): string {
  const paragraphs = [
    "---",
    note.chapter && `### ${note.chapter}`,
    `> ${note.text ?? ""}`,
    note.notes && commentPrefix + note.notes,
  ];
  return [...paragraphs.filter(Boolean), dateLine].join("\n\n");
}
