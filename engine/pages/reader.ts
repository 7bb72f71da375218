// Runs in the reader's page while the app is still loading the engine: creates the frame for the text and lays out a
// few words there, because the first text layout in a browser is slow.

import { nextTask } from "../nextTask";
import { loadPart } from "../parts/load";
import { createFrame } from "../view/contentFrame";

async function makeFrame(): Promise<HTMLIFrameElement> {
  const frame = await createFrame();
  const body = frame.contentDocument?.body;
  // For a PDF, loading the PDF library is more urgent.
  if (window.pdfWorker || !body) return frame;
  body.append("Pack my box with five dozen liquor jugs.");
  body.getBoundingClientRect();
  body.replaceChildren();
  return frame;
}

// Must not delay the load event, for which the app waits.
addEventListener("load", () => {
  // Errors are ignored here: the engine loads the part again and reports them.
  if (window.pdfWorker) loadPart("pdf").catch(() => undefined);
  window.pavrikFrame = nextTask().then(makeFrame);
});
