// What the reader's page does by itself, while the app sends for the engine: it makes the frame for a book's text, and
// lays out a few words there. A browser's first text costs many times as much as any later one.

import { breathe } from "../breathe";
import { loadPart } from "../parts/load";
import { createFrame } from "../view/contentFrame";

async function makeFrame(): Promise<HTMLIFrameElement> {
  const frame = await createFrame();
  const body = frame.contentDocument?.body;
  // Painted pages need their library sooner than letters.
  if (window.pdfWorker || !body) return frame;
  body.append("Pack my box with five dozen liquor jugs.");
  body.getBoundingClientRect();
  body.replaceChildren();
  return frame;
}

// The app hears of the page when it is loaded, and must not wait for this.
addEventListener("load", () => {
  // The engine asks for it again, and hears what failed.
  if (window.pdfWorker) loadPart("pdf").catch(() => undefined);
  window.pavrikFrame = breathe().then(makeFrame);
});
