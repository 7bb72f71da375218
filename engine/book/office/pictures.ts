// Pictures of Office files as something that a browser shows. Metafiles (WMF, EMF, also gzipped), bare
// bitmaps and TIFF are drawn in a worker; the usual kinds pass as they are.

import type { jobs } from "../../workers/pictures";
import { startWorker } from "../../workers/start";
import { pictureType } from "../pictureType";

export interface PictureOptions {
  /** The size at which it is shown, in CSS pixels. Many metafiles have none of their own. */
  width?: number;
  height?: number;
  /** On white, for pages that may be dark: drawings are mostly black lines on nothing. */
  onPaper?: boolean;
}

const painter = startWorker<typeof jobs>("pictures", { timeLimit: 10_000 });

/** Null for a picture that is damaged or of a kind that we can't draw. */
export async function showablePicture(bytes: Uint8Array, options: PictureOptions = {}): Promise<Blob | null> {
  const type = pictureType(bytes);
  // A view would take the whole file that it looks into along to the worker.
  const own = bytes.slice();
  if (type) return new Blob([own], { type });
  return painter.call("draw", own, options).catch((error) => {
    console.warn("Unreadable picture", error);
    return null;
  });
}
