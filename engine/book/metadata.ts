// The parser library's metadata (texts, texts by language, contributors) as plain texts.

import type { EPUB } from "foliate-js/epub.js";
import { type BookMetadata, emptyMetadata } from "./book";

/**
 * Reduces each metadata field to one string, which is empty if the field is missing. Nested values
 * are followed down to their texts by textOf, and the ISBN is the first one with a correct check
 * digit among the main and alternative identifiers.
 */
type Parsed = Partial<EPUB["metadata"]>;

export function metadataOf(parsed: Parsed): BookMetadata {
  const identifiers = [parsed.identifier, parsed.altIdentifier].flat().map(textOf);
  return {
    ...emptyMetadata,
    title: textOf(parsed.title),
    author: textOf(parsed.author),
    description: textOf(parsed.description),
    publisher: textOf(parsed.publisher),
    published: textOf(parsed.published),
    modified: textOf(parsed.modified),
    identifier: textOf(parsed.identifier),
    language: textOf([parsed.language].flat()[0]),
    subject: textOf(parsed.subject),
    rights: textOf(parsed.rights),
    isbn: identifiers.map(isbnIn).find(Boolean) ?? "",
  };
}

/**
 * Works recursively, so a list of contributors such as "Ann" and {name: {en: "Ben"}} becomes "Ann,
 * Ben". The order of the tests matters: an object without name or value is taken for texts by
 * language, and its first one is used.
 */
function textOf(value: unknown): string {
  if (typeof value === "string") return value.trim();
  if (Array.isArray(value)) return value.map(textOf).filter(Boolean).join(", ");
  if (typeof value !== "object" || value === null) return "";
  if ("name" in value) return textOf(value.name);
  if ("value" in value) return textOf(value.value);
  return textOf(Object.values(value)[0]);
}

/** The book number in an identifier, when its check digit is right. */
export function isbnIn(identifier: string): string {
  const digits = identifier.replace(/^urn:isbn:/i, "").replace(/[\s-]/g, "");
  // The non-digit before the number keeps the last ten digits of a longer number from passing as
  // an ISBN.
  const found = digits.match(/(?:^|\D)(97[89]\d{10}|\d{9}[\dXx])$/)?.[1]?.toUpperCase();
  if (!found) return "";
  // Thirteen digits have the weights 1 and 3 in turn, ten have 10 down to 1. For 9780306406157 the
  // sum is 100, divisible by 10; for 0306406152 it is 132, divisible by 11.
  const sum = [...found].reduce((total, digit, i) => {
    const value = digit === "X" ? 10 : Number(digit);
    return total + value * (found.length === 13 ? (i % 2 ? 3 : 1) : 10 - i);
  }, 0);
  return sum % (found.length === 13 ? 10 : 11) === 0 ? found : "";
}
