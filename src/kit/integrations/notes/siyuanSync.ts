// SiYuan, on a computer of the user's: a notebook of our own, a document for each book, a block for each note.

import { dig, listAt, textAt } from "@/kit/util/dig";
import { Refusal } from "@/kit/util/refusal";
import { urlBelow } from "@/kit/util/serverAddress";
import { ServiceLink } from "../serviceLink";
import type { ServiceRecord } from "../serviceRecords";
import { type NoteExport, NoteExporter, noteMarkdown } from "./noteExporter";

/**
 * Also the key by which the notebook is found again: with another name here, or after the user
 * renames the notebook, the next export makes a new one.
 */
const NOTEBOOK = "Veldo Reader";

/**
 * Each step of send needs the ID from the one before: notebook, then document, then block. These
 * IDs are looked up anew for each note and not stored.
 */
export class SiyuanSync extends NoteExporter {
  readonly name = "SiYuan";
  protected readonly mode = "isEnableSiYuanSync";
  readonly recordKey = "siyuanSyncConfig";

  protected link(record: ServiceRecord): ServiceLink {
    // People copy the address of the page that SiYuan shows in a browser.
    const server = (record.serverUrl ?? "").replace(/\/stage\/.*/s, "");
    return new ServiceLink(this.name, record, urlBelow(server, "/api"), {
      Authorization: `Token ${record.token}`,
    });
  }

  /**
   * Only lists the notebooks, so a check leaves nothing behind on the user's computer.
   */
  override check(record: ServiceRecord): Promise<unknown> {
    return listNotebooks(this.link(record), record.serverUrl ?? "");
  }

  protected override about(_sent: NoteExport, { serverUrl }: ServiceRecord): string {
    return ` at ${serverUrl}`;
  }

  protected async send(
    link: ServiceLink,
    { note, bookName, author }: NoteExport,
    { serverUrl, token }: ServiceRecord,
  ) {
    // An incomplete record ends the export with false before any request is made. The log tells
    // only whether each value is there, not the value itself.
    if (!serverUrl || !token) {
      link.log("Sync skipped: config is missing serverUrl or token", {
        hasServerUrl: !!serverUrl,
        hasToken: !!token,
      });
      return false;
    }
    const notebook = await findOrCreateNotebook(link, serverUrl);
    // The slash in front makes the name a path from the notebook's root. Slashes within the name
    // are replaced first, or "AC/DC" would become a document DC below AC; it is sent as "/AC_DC".
    const parentID = await findOrCreateDoc(link, notebook, `/${sanitizePathComponent(bookName)}`, author);
    const subject = ` for docId "${parentID}"`;
    await ask(
      link,
      "block/appendBlock",
      { data: noteMarkdown(note), dataType: "markdown", parentID },
      { deed: "append block", subject, place: subject },
    );
    return true;
  }
}

/**
 * Titles that differ only in these characters share a document: "A:B" and "A?B" both become "A_B".
 */
const sanitizePathComponent = (text: string): string => text.replace(/[\\/:*?"<>|]/g, "_").trim();

const listNotebooks = (link: ServiceLink, serverUrl: string): Promise<unknown> =>
  ask(link, "notebook/lsNotebooks", {}, { deed: "list notebooks", place: ` at ${serverUrl}` });

async function findOrCreateNotebook(link: ServiceLink, serverUrl: string): Promise<string> {
  const place = ` at ${serverUrl}`;
  const listed = await listNotebooks(link, serverUrl);
  // The name must match exactly. The first notebook that bears it is used, and one is created only
  // when none does.
  const known = listAt(listed, "notebooks").find((notebook) => dig(notebook, "name") === NOTEBOOK);
  if (known) return textAt(known, "id");
  const made = await ask(
    link,
    "notebook/createNotebook",
    { name: NOTEBOOK },
    { deed: "create notebook", place },
  );
  return textAt(made, "notebook", "id");
}

async function findOrCreateDoc(
  link: ServiceLink,
  notebook: string,
  path: string,
  author: string,
): Promise<string> {
  // A quote within the title is doubled, as SQL wants it, so "Don't" is searched as 'Don''t' and
  // does not end the string early.
  const stmt = `SELECT id FROM blocks WHERE type = 'd' AND hpath = '${path.replaceAll("'", "''")}' LIMIT 1`;
  const reply = await link.call("POST", "/query/sql", { stmt });
  // This reply does not go through ask, which would throw. A failed search is only logged, and the
  // export goes on to create the document.
  const [code, known] = [dig(reply.body, "code"), textAt(reply.body, "data", 0, "id")];
  if (!reply.isGood) link.logRefusal(`SQL query for doc "${path}" failed`, reply);
  else if (code !== 0)
    link.log(`SQL query for doc "${path}" returned error code ${code}:`, dig(reply.body, "msg"));
  else if (known) return known;
  const subject = ` for "${path}"`;
  // The author is written only when the document is made; later notes are just appended below.
  const markdown = author ? `**Author:** ${author}\n` : "";
  return textAt(
    await ask(
      link,
      "filetree/createDocWithMd",
      { notebook, path, markdown },
      { deed: "create doc", subject, place: `${subject} in notebook "${notebook}"` },
    ),
  );
}

/** For the log: what was to be done, to what, and where. */
interface Wording {
  /**
   * The deed goes into the errors that are thrown, the subject into the log line for an error
   * code, and the place into the one for a bad HTTP status.
   */
  deed: string;
  subject?: string;
  place: string;
}

/** The data of a reply whose code says that it was done. */
async function ask(link: ServiceLink, path: string, content: object, { deed, subject = "", place }: Wording) {
  const operation = path.split("/").at(-1);
  // A reply can fail in two ways: by its HTTP status, which expect handles, or by a code other
  // than 0 in a reply that is good by HTTP. A body without a code counts as failed too.
  const body = link.expect(
    await link.call("POST", `/${path}`, content),
    `${operation} failed${place}`,
    `SiYuan ${deed} failed`,
  );
  if (dig(body, "code") === 0) return dig(body, "data");
  link.log(`${operation} returned error code ${dig(body, "code")}${subject}:`, dig(body, "msg"));
  throw new Refusal(`SiYuan ${deed} error: ${textAt(body, "msg")}`, textAt(body, "code"));
}
