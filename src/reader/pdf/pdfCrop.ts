// How many per cent are cut off each edge of a PDF's pages. Only books with a crop have an entry.

import type { PageCrop } from "@engine/protocol";
import { ConfigService } from "@/kit/settings/configService";

export const noCrop: PageCrop = { top: 0, bottom: 0, left: 0, right: 0 };

export function getCropFromConfig(bookKey: string): PageCrop {
  const stored = ConfigService.getObjectConfig<Partial<Record<keyof PageCrop, unknown>>>(
    bookKey,
    "pdfCrop",
    {},
  );
  const side = (name: keyof PageCrop) => Number.parseFloat(String(stored[name])) || 0;
  return { top: side("top"), bottom: side("bottom"), left: side("left"), right: side("right") };
}

export const hasCropValues = (crop: PageCrop) => Object.values(crop).some((value) => value !== 0);

export function saveCrop(bookKey: string, crop: PageCrop): void {
  if (hasCropValues(crop)) ConfigService.setObjectConfig(bookKey, crop, "pdfCrop");
  else ConfigService.deleteObjectConfig(bookKey, "pdfCrop");
}
