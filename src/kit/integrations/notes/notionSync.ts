// Notion: a page for each book in a database of the user's, and a run of blocks for each note.

import type { Note } from "@/kit/records/records";
import { dig, listAt, textAt } from "@/kit/util/dig";
import type { TextKey } from "@/locales/textKey";
import { ServiceLink } from "../serviceLink";
import type { ServiceRecord } from "../serviceRecords";
import { dateOf, type NoteExport, NoteExporter } from "./noteExporter";

/**
 * Nothing is kept between exports: send looks up the database and the book's page again for each
 * note, then appends to that page. A page whose title was changed in Notion is therefore no longer
 * found by the book's name, and the next note makes a new one.
 */
export class NotionSync extends NoteExporter {
  readonly name = "Notion";
  protected readonly mode = "isEnableNotionSync";
  readonly recordKey = "notionSyncConfig";

  protected link(record: ServiceRecord): ServiceLink {
    return new ServiceLink(this.name, record, "https://api.notion.com/v1", {
      Authorization: `Bearer ${record.token}`,
      "Notion-Version": "2022-06-28",
    });
  }

  /**
   * Goes through queryDatabase just as an export does, so an address or a page's ID that passes
   * here is resolved the same way later. One result is enough, since only the success of the query
   * counts.
   */
  override check(record: ServiceRecord): Promise<unknown> {
    return queryDatabase(this.link(record), record.databaseId ?? "", { page_size: 1 });
  }

  /**
   * Both steps throw when Notion refuses, so true is reached only after the blocks were taken.
   */
  protected async send(
    link: ServiceLink,
    { note, bookName }: NoteExport,
    { databaseId = "" }: ServiceRecord,
  ) {
    await appendBlocks(link, await findOrCreatePage(link, databaseId, bookName), note);
    return true;
  }
}

/**
 * Looks for a page whose title equals the book's name and takes the first one. The new page goes
 * under the databaseId that queryDatabase returns, not under givenId, which may be a whole address
 * or the ID of a page around the database.
 */
async function findOrCreatePage(link: ServiceLink, givenId: string, bookName: string): Promise<string> {
  const query = { filter: { property: "title", title: { equals: bookName } } };
  const { databaseId, found } = await queryDatabase(link, givenId, query, ` (book: "${bookName}")`);
  const known = textAt(found, "results", 0, "id");
  if (known) return known;
  const page = {
    parent: { database_id: databaseId },
    properties: { title: { title: [{ text: { content: bookName } }] } },
  };
  const made = link.expect(
    await link.call("POST", "/pages", page),
    `Failed to create page for book "${bookName}" in database "${databaseId}"`,
    "Notion create page error",
  );
  return textAt(made, "id");
}

/** Notion also answers so when the database is there, but not shared with the user's integration. */
const notFound: TextKey =
  "Notion does not find this database. Please share it with your integration there, and check its ID.";

/** People copy the database's whole address, in which the ID follows its title. Another one behind the "?" is a view's. */
function idIn(given: string): string {
  // The back-reference wants hyphens at all four places or at none, and the lookahead lets a match
  // end only where the hex digits end. "Books-0123456789abcdef0123456789abcdef?v=1" loses "?v=1"
  // and gives the 32 digits. The last match wins because the title comes first; without a match
  // the trimmed input is sent as it is.
  const ids = given
    .replace(/[?#].*/s, "")
    .match(/[\da-f]{8}(-?)[\da-f]{4}\1[\da-f]{4}\1[\da-f]{4}\1[\da-f]{12}(?![\da-f])/gi);
  return ids?.at(-1) ?? given.trim();
}

/** The user may have given the page that holds the database. */
async function queryDatabase(link: ServiceLink, given: string, query: object, subject = "") {
  let databaseId = idIn(given);
  let reply = await link.call("POST", `/databases/${databaseId}/query`, query);
  // All three signs must agree before the ID is taken for a page's, so other refusals with status
  // 400 keep their own error below. The second query is not examined for this again, which limits
  // it to one retry.
  const isPage =
    reply.status === 400 &&
    dig(reply.body, "code") === "validation_error" &&
    textAt(reply.body, "message").includes("is a page, not a database");
  if (isPage) {
    link.log(`Provided databaseId "${databaseId}" is a page, not a database. Resolving child database...`);
    // Overwritten rather than kept apart, so that the log line and the caller get the ID of the
    // database that was really queried.
    databaseId = await resolveDatabaseId(link, databaseId);
    reply = await link.call("POST", `/databases/${databaseId}/query`, query);
  }
  const line = `Database query failed for databaseId "${databaseId}"${subject}`;
  const isUnknown = dig(reply.body, "code") === "object_not_found";
  // Must come before expect, which would throw the general error with the status first. Here the
  // user gets a translatable sentence instead, and the details go to the log.
  if (isUnknown || textAt(reply.body, "message").includes("database_id")) {
    link.logRefusal(line, reply);
    throw new Error(notFound);
  }
  return { databaseId, found: link.expect(reply, line, "Notion API error") };
}

/**
 * Looks at the page's direct children, and the first child database wins when there are several.
 * With none, the block types that were found are logged, and the user gets the same message as for
 * an unknown database.
 */
async function resolveDatabaseId(link: ServiceLink, pageId: string): Promise<string> {
  const listed = link.expect(
    await link.call("GET", `/blocks/${pageId}/children`),
    `resolveDatabaseId failed for page ${pageId}`,
    "Notion resolve database error",
  );
  const blocks = listAt(listed, "results");
  const database = blocks.find((block) => dig(block, "type") === "child_database");
  if (database) return textAt(database, "id");
  link.log(
    `No child_database block found under page ${pageId}. Available block types:`,
    blocks.map((block) => dig(block, "type")),
  );
  throw new Error(notFound);
}

async function appendBlocks(link: ServiceLink, pageId: string, note: Note): Promise<void> {
  // An empty chapter or comment leaves an empty value in the list, which filter(Boolean) takes
  // out. The quote and the date are sent for each note, even when its text is empty. All blocks
  // travel in one request, which keeps them in this order.
  const children = [
    { object: "block", type: "divider", divider: {} },
    note.chapter && textBlock("heading_3", note.chapter),
    textBlock("quote", note.text ?? ""),
    note.notes && textBlock("paragraph", `📝 ${note.notes}`),
    textBlock("paragraph", `Added on ${dateOf(note)}`, { italic: true, color: "gray" }),
  ].filter(Boolean);
  link.expect(
    await link.call("PATCH", `/blocks/${pageId}/children`, { children }),
    `Failed to append blocks to page ${pageId}`,
    "Notion append blocks error",
  );
}

/** Notion refuses more than 2,000 characters in one piece, where an emoji may count as two. */
const pieces = /.{1,1000}/gsu;

function textBlock(type: string, text: string, annotations?: object): object {
  // With the u flag a piece is counted in whole code points, so 1,000 emoji make at most 2,000
  // UTF-16 units and no emoji is cut in half; the s flag keeps line breaks. A text of 2,500
  // letters becomes pieces of 1,000, 1,000 and 500. An empty text matches nothing and gets one
  // empty piece.
  const rich_text = (text.match(pieces) ?? [""]).map((content) => ({
    type: "text",
    text: { content },
    annotations,
  }));
  // Notion expects the content under a key that is named like the block's type, hence the computed
  // key.
  return { object: "block", type, [type]: { rich_text } };
}
