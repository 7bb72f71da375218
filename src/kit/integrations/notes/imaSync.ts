// IMA: a note for each book, found by its title. No screen switches it on; it acts once switch and record are stored.

import { dig, listAt, textAt } from "@/kit/util/dig";
import { ServiceLink } from "../serviceLink";
import type { ServiceRecord } from "../serviceRecords";
import { dateOf, type NoteExport, NoteExporter, noteMarkdown } from "./noteExporter";

const MARKDOWN = 1;

export class ImaSync extends NoteExporter {
  readonly name = "IMA";
  protected readonly mode = "isEnableImaSync";
  readonly recordKey = "imaSyncConfig";
  static readonly API_BASE = "https://ima.qq.com/openapi/note/v1";

  protected link(record: ServiceRecord): ServiceLink {
    return new ServiceLink(this.name, record, ImaSync.API_BASE, {
      "ima-openapi-clientid": record.clientId ?? "",
      "ima-openapi-apikey": record.apiKey ?? "",
    });
  }

  protected async send(link: ServiceLink, { note, bookName }: NoteExport, { folderId }: ServiceRecord) {
    const content = `\n${noteMarkdown(note, "**Note:** ", `*${dateOf(note)}*\n`)}`;
    const noteId = await findNoteByTitle(link, bookName);
    if (noteId) {
      const reply = await ask(link, "append_doc", `noteId "${noteId}"`, {
        note_id: noteId,
        content_format: MARKDOWN,
        content,
      });
      if (!reply) link.log(`Failed to append to existing note "${bookName}" (noteId: ${noteId})`);
      return !!reply;
    }
    const reply = await ask(link, "import_doc", `note "${bookName}"`, {
      content_format: MARKDOWN,
      content: `# ${bookName}\n\n${content}`,
      ...(folderId && { folder_id: folderId }),
    });
    const isMade = textAt(reply, "data", "note_id") !== "";
    if (!isMade) link.log(`Failed to create note for book "${bookName}"`);
    return isMade;
  }
}

/** The first whose title, without what is no letter or number at its ends, is a piece of the book's name. */
async function findNoteByTitle(link: ServiceLink, bookName: string): Promise<string> {
  const reply = await ask(link, "search_note", `title "${bookName}"`, {
    search_type: 0,
    query_info: { title: bookName },
    start: 0,
    end: 20,
  });
  const found = listAt(reply, "data", "search_note_infos").find((entry) => {
    const title = textAt(entry, "note_book_info", "title");
    return title && bookName.includes(title.replace(/^[^\p{L}\p{N}]+|[^\p{L}\p{N}]+$/gu, ""));
  });
  return textAt(found, "note_book_info", "note_id");
}

/** The reply of an operation that was done; else nothing, and a line in the log. */
async function ask(link: ServiceLink, operation: string, subject: string, content: object): Promise<unknown> {
  const reply = await link
    .call("POST", `/${operation}`, content)
    .catch((error) => link.log(`Network error in ${operation} for ${subject}:`, error));
  if (!reply) return;
  if (!reply.isGood) return link.logRefusal(`${operation} failed for ${subject}`, reply);
  const code = dig(reply.body, "code");
  if (code === 0) return reply.body;
  link.log(`${operation} returned error code ${code} for ${subject}:`, dig(reply.body, "msg") ?? reply.body);
}
