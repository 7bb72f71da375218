// Yuque: a document for each book in a repository of the user's.

import { textAt } from "@/kit/util/dig";
import { generateSHA256Hash } from "@/kit/util/sha256";
import { ServiceLink } from "../serviceLink";
import type { ServiceRecord } from "../serviceRecords";
import { type NoteExport, NoteExporter, noteMarkdown } from "./noteExporter";

/**
 * Yuque's update replaces a document's whole body, so send reads the old text first and writes it
 * back with the note at its end.
 */
export class YuqueSync extends NoteExporter {
  readonly name = "Yuque";
  protected readonly mode = "isEnableYuqueSync";
  readonly recordKey = "yuqueSyncConfig";
  static readonly API_BASE = "https://www.yuque.com/api/v2";

  protected link(record: ServiceRecord): ServiceLink {
    // The repo is part of the base, so an empty path means its list of documents, and "/" with a
    // slug or ID means one of them.
    return new ServiceLink(this.name, record, `${YuqueSync.API_BASE}/repos/${namespaceIn(record)}/docs`, {
      "X-Auth-Token": record.token ?? "",
      "Content-Type": "application/json",
    });
  }

  /**
   * Listing the documents tries the token and the repo at once, and changes nothing.
   */
  override async check(record: ServiceRecord): Promise<unknown> {
    const link = this.link(record);
    const line = `Failed to list the docs in repo "${record.namespace}"`;
    return link.expect(await link.call("GET", ""), line, "Yuque API error");
  }

  protected async send(link: ServiceLink, { note, bookName }: NoteExport, { namespace = "" }: ServiceRecord) {
    const found = await findOrCreateDoc(link, namespace, bookName);
    // The ID and body come from the same places whether the document was fetched or has just been
    // created.
    const id = textAt(found, "data", "id");
    const body = `${textAt(found, "data", "body")}\n${noteMarkdown(note)}`;
    link.expect(
      // Without the last field, a page that was edited on the website takes no Markdown.
      await link.call("PUT", `/${id}`, { body, format: "markdown", _force_asl: 1 }),
      `Failed to update doc ${id} in repo "${namespace}"`,
      "Yuque update doc error",
    );
    return true;
  }
}

/** People copy the repo's whole address, perhaps with a doc's. */
function namespaceIn({ namespace = "" }: ServiceRecord): string {
  // A leading slash or the site's address is dropped, and only the first two parts are kept:
  // "/team/books/intro?x=1" gives "team/books".
  const path = namespace.trim().replace(/^(\w+:\/\/)?(www\.)?yuque\.com\/|^\//, "");
  return path.split(/[/?#]/, 2).join("/");
}

async function findOrCreateDoc(link: ServiceLink, namespace: string, title: string): Promise<unknown> {
  const slug = await generateDocSlug(title);
  const which = `fetching doc "${slug}" in repo "${namespace}"`;
  // A network error is logged and leaves reply undefined, so creation is tried next. If that fails
  // as well, its error ends the export.
  const reply = await link
    .call("GET", `/${slug}`)
    .catch((error) => link.log(`Network error ${which}:`, error));
  if (reply?.isGood) return reply.body;
  // A 404 is what a new book gives, so it is not logged.
  if (reply && reply.status !== 404) link.logRefusal(`Unexpected error ${which}`, reply);
  return link.expect(
    await link.call("POST", "", { title, slug, body: `# ${title}\n\n`, format: "markdown" }),
    `Failed to create doc "${title}" in repo "${namespace}"`,
    "Yuque create doc error",
  );
}

/** What can be read of the title, and a digest that tells it from all others: 190 characters at most. */
export async function generateDocSlug(title: string): Promise<string> {
  const base = title.trim() || "untitled";
  // One character at each end is enough, since runs of separators were already reduced to a single
  // hyphen. A title without any Latin letter or digit ends up as "book".
  const trimmed = (text: string) => text.replace(/^[-_.]|[-_.]$/g, "") || "book";
  const readable = trimmed(
    base
      .toLowerCase()
      .replace(/[^a-z0-9_.-]/g, "-")
      .replace(/[-_.]{2,}/g, "-"),
  );
  // 173, a hyphen and 16 make 190. The cut may leave a separator at the end, hence the second
  // trimming. The digest is taken from the title before it was simplified, so two titles that both
  // read "book" still differ.
  return `${trimmed(readable.slice(0, 173))}-${(await generateSHA256Hash(base)).slice(0, 16)}`;
}
