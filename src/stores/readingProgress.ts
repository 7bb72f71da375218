import { ConfigService } from "@/kit/settings/configService";
import { useManagerStore } from "./managerStore";

interface SavedPlace {
  percentage?: string | number;
}

const shareOf = (place: SavedPlace | null | undefined) =>
  Number.parseFloat(String(place?.percentage ?? 0)) || 0;

/** How much of a book has been read, from 0 to 1. For loops over all books. */
export function readingProgress(bookKey: string): number {
  return shareOf(ConfigService.getAllObjectConfig<SavedPlace | null>("recordLocation")[bookKey]);
}

/** The same for a single row. It reads only this book's position, and updates when a reader is closed. */
export function useReadingProgress(bookKey: string): number {
  useManagerStore((state) => state.renderBookKey);
  return shareOf(ConfigService.getObjectConfig<SavedPlace | null>(bookKey, "recordLocation", null));
}
