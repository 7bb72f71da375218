// What the reader's page does by itself, while the app sends for the engine: it makes the frame for a book's text, and
// lays out a few words there. A browser's first text costs many times as much as any later one.

import { breathe } from "../breathe";
import { createFrame } from "../view/contentFrame";

async function makeFrame(): Promise<HTMLIFrameElement> {
  const frame = await createFrame();
  const body = frame.contentDocument?.body;
  body?.append("Pack my box with five dozen liquor jugs.");
  body?.getBoundingClientRect();
  body?.replaceChildren();
  return frame;
}

// The app hears of the page when it is loaded, and must not wait for this.
addEventListener("load", () => {
  window.pavrikFrame = breathe().then(makeFrame);
});
