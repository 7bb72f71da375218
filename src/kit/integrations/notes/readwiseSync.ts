// Readwise: each note is one highlight.

import { ServiceLink } from "../serviceLink";
import type { ServiceRecord } from "../serviceRecords";
import { dateOf, type NoteExport, NoteExporter } from "./noteExporter";

export class ReadwiseSync extends NoteExporter {
  readonly name = "Readwise";
  protected readonly mode = "isEnableReadwiseSync";
  protected readonly recordKey = "readwiseSyncConfig";
  static readonly API_BASE = "https://readwise.io/api/v2";

  protected link(record: ServiceRecord): ServiceLink {
    return new ServiceLink(this.name, record, ReadwiseSync.API_BASE, {
      Authorization: `Token ${record.accessToken}`,
    });
  }

  protected override about({ note }: NoteExport): string {
    return ` (text: "${(note.text ?? "").slice(0, 50)}...")`;
  }

  protected async send(link: ServiceLink, { note, bookName, author }: NoteExport) {
    const location = Number.parseInt(note.chapter, 10);
    const highlight = {
      text: note.text ?? "",
      title: bookName,
      author: author || "Unknown",
      source_type: "veldo-reader",
      category: "books",
      highlighted_at: dateOf(note),
      ...(note.notes && { note: note.notes }),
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
