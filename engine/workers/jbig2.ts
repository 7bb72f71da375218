// Decodes JBIG2 pictures, which browsers don't support. Electronic invoices contain their QR codes in this format.

import { Jbig2Image } from "pdfjs-dist/legacy/image_decoders/pdf.image_decoders.mjs";
import { allocate } from "../book/memory";
import { serve } from "./serve";

function draw(bytes: Uint8Array): Promise<Blob> {
  const picture = new Jbig2Image();
  const levels = picture.parse(bytes);
  const dots = new Uint8ClampedArray(allocate(4 * levels.length).buffer).fill(255);
  for (let i = 0; i < levels.length; i++) if (!levels[i]) dots.fill(0, 4 * i, 4 * i + 3);
  const canvas = new OffscreenCanvas(picture.width, picture.height);
  canvas.getContext("2d")?.putImageData(new ImageData(dots, picture.width), 0, 0);
  return canvas.convertToBlob();
}

export const jobs = serve({ draw });
