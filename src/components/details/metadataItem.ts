// A book as the account server's look-up has found it.

import type { BookMetadataItem } from "@/kit/account/readerReplies";
import type { BookMetadata } from "./bookForm";

/** For the form: the first six replace what stands there even when they are empty. */
export function metadataOfItem(item: BookMetadataItem): BookMetadata {
  const { name, author, publisher, description, pub_date, cover, language, categories, isbn } = item;
  return {
    name,
    author,
    publisher,
    description,
    publishedDate: pub_date,
    cover: webPicture(cover),
    language: language || null,
    subject: categories || null,
    isbn: isbn || null,
  };
}

/** A server names pictures of the web, not files of this device. */
export const webPicture = (address: string): string => (/^https?:\/\//i.test(address) ? address : "");

/** Empty without a rating. */
export function ratingLine(
  item: Pick<BookMetadataItem, "rating" | "rating_source" | "rating_count">,
): string {
  const { rating, rating_source, rating_count } = item;
  if (!rating) return "";
  const scale = rating_source === "Douban" ? 10 : 5;
  const filled = Math.min(5, Math.max(0, Math.round((rating / scale) * 5)));
  const count = rating_count > 0 ? ` (${rating_count})` : "";
  return `${"★".repeat(filled)}${"☆".repeat(5 - filled)} ${rating.toFixed(1)} / ${scale}${count}`;
}
