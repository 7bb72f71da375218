// Converts pictures in Office files to formats that browsers support. Metafiles (WMF, EMF, also gzipped), bare bitmaps
// and TIFF files are drawn in a worker; common formats are left unchanged.

import type { jobs } from "../../workers/pictures";
import { startWorker } from "../../workers/start";
import { pictureType } from "../pictureType";

export interface PictureOptions {
  /** The displayed size in CSS pixels. Many metafiles specify none. */
  width?: number;
  height?: number;
  /** Adds a white background, since most drawings are black lines on a transparent one and the page may be dark. */
  onPaper?: boolean;
}

const painter = startWorker<typeof jobs>("pictures", { timeLimit: 10_000 });

/** Null if the picture is damaged or its format is not supported. */
export async function showablePicture(bytes: Uint8Array, options: PictureOptions = {}): Promise<Blob | null> {
  const type = pictureType(bytes);
  // Posting a view to the worker would copy the whole underlying buffer.
  const own = bytes.slice();
  if (type) return new Blob([own], { type });
  return painter.call("draw", own, options).catch((error) => {
    console.warn("Unreadable picture", error);
    return null;
  });
}
