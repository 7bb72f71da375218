/*
 * Checks which display and reader path a book gets from its format, layout, size and description,
 * and how a PDF's password is read. The books are plain test records; the list of converted PDFs
 * comes from the settings.
 */
import { expect, it } from "vitest";
import { testBook } from "../../../test/testRecords";
import type { Book } from "../records/records";
import { ConfigService } from "../settings/configService";
import { getPdfPassword, getReaderPath, isPaginatedBook } from "./bookKind";

const book = (format: string, fields: Partial<Book> = {}): Book => testBook({ key: "1", format, ...fields });

// The size limit itself still belongs to the default reader; one byte more selects the PDF reader.
// A DOCX stays reflowable because its format is not among those whose layout counts.
it.each([
  [book("EPUB"), false, "/reader"],
  [book("EPUB", { layout: "pre-paginated" }), true, "/reader"],
  [book("DOCX", { layout: "pre-paginated" }), false, "/reader"],
  [book("CBZ"), true, "/comic-reader"],
  [book("CBR"), true, "/reader"],
  [book("PDF", { size: 300 * 1_048_576 }), true, "/reader"],
  [book("PDF", { size: 300 * 1_048_576 + 1 }), true, "/pdf-reader"],
  [book("PDF", { description: "scanned" }), true, "/pdf-reader"],
  [book("PDF", { key: "2", description: "scanned" }), false, "/reader"],
])("%o", (record, isPaginated, path) => {
  // This PDF is read as converted text.
  ConfigService.setAllListConfig(["2"], "convertPDFBooks");
  expect([isPaginatedBook(record), getReaderPath(record)]).toEqual([isPaginated, path]);
});

it("reads the password from a PDF's description", () => {
  // The first note is empty and cannot match, as the pattern needs a character between the signs,
  // so the search goes on to "a b".
  const description = "protected PDF: ## protected PDF: #a b# #";
  expect(getPdfPassword(book("PDF", { description }))).toBe("a b");
  expect(getPdfPassword(book("EPUB", { description }))).toBe("");
});
