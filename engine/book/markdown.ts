// Markdown, including front matter with title and author.

import type { jobs } from "../workers/markdown";
import { startWorker } from "../workers/start";
import type { Book, BookFile } from "./book";
import { decodePlainText } from "./encoding";
import { bookOfTree, metadataIn } from "./htmlBook";
import { htmlDocument } from "./markup";

/** If an empty line follows the first rule, it is a thematic break and not front matter. */
const frontMatter = /^\ufeff?---[ \t\r]*\n(?!\s*\n)([\s\S]{0,10000}?)\n(?:---|\.\.\.)\s*\n/;

/**
 * Front matter is cut off before the conversion, so that it does not appear as text, and its
 * fields are read afterwards from the match.
 */
export async function openMarkdown(file: BookFile): Promise<Book> {
  const { text, charset } = decodePlainText(file.bytes, file.charset);
  const front = text.match(frontMatter);
  const worker = startWorker<typeof jobs>("markdown", { timeLimit: 60_000 });
  // The worker is ended even if the conversion fails.
  const html = await worker.call("convert", front ? text.slice(front[0].length) : text).finally(worker.end);
  const doc = htmlDocument(html);
  const field = (name: string) => {
    // The name is part of a pattern, so its groups must not capture, or the index 1 would no
    // longer be the value.
    const line = front?.[1]?.match(new RegExp(`^${name}:\\s*(\\S.{0,2000})`, "im"))?.[1] ?? "";
    // Removes the marks around YAML strings and lists: "[Ann, Ben]" becomes "Ann, Ben".
    return line.trim().replace(/^["'[]+|["'\]]+$/g, "");
  };
  const metadata = {
    ...metadataIn(doc),
    title: field("title") || soleHeading(doc),
    author: field("authors?"),
    description: field("description"),
    published: field("date"),
    language: field("lang(?:uage)?"),
  };
  return bookOfTree(doc, { metadata, charset });
}

function soleHeading(doc: Document): string {
  // With several top headings, none can be taken for the title of the whole, so the result is
  // empty.
  const [first, second] = doc.querySelectorAll("h1");
  return first && !second ? (first.textContent ?? "").trim() : "";
}
