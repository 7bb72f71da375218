// Converts search results of the account server.

import type { BookMetadataItem } from "@/kit/account/readerReplies";
import type { FoundMetadata } from "./bookForm";

/** Converts a result for the form. The first six fields clear the form's values if they are empty; null keeps them. */
export function metadataOfItem(item: BookMetadataItem): FoundMetadata {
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

/** Accepts only web addresses, so that a server cannot refer to files on this device. */
export const webPicture = (address: string): string => (/^https?:\/\//i.test(address) ? address : "");

/** The rating as text; "" if there is none. */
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
