import { ConfigService } from "@/kit/settings/configService";
import { useManagerStore } from "./managerStore";

interface SavedPlace {
  percentage?: string | number;
}

/** How much of a book has been read, from 0 to 1. */
export function readingProgress(bookKey: string): number {
  const place = ConfigService.getAllObjectConfig<SavedPlace | null>("recordLocation")[bookKey];
  return Number.parseFloat(String(place?.percentage ?? 0)) || 0;
}

/** The same for a row, which is drawn again when its reader has been left. */
export function useReadingProgress(bookKey: string): number {
  useManagerStore((state) => state.renderBookKey);
  return readingProgress(bookKey);
}
