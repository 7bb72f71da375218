// The first text layout in a browser is much slower than all later ones, since fonts and line-breaking rules are
// loaded. So a few invisible words are laid out while the app is still preparing the book.

import { parseMarkup } from "../book/markup";
import { SectionText } from "../text/sectionText";
import { cleanTree } from "./cleanTree";
import { measureWindow } from "./geometry";
import { PageView } from "./pageView";
import { copyPiece } from "./pieces";

const page = `<html xmlns="http://www.w3.org/1999/xhtml"><body><h1>Pack my box</h1><p>with five dozen <i>liquor</i> jugs.</p></body></html>`;

export async function warmUpLayout(frame: HTMLIFrameElement): Promise<void> {
  const text = new SectionText(parseMarkup(page, "application/xhtml+xml"), 0, "");
  const piece = { start: 0, end: text.length };
  const tree = copyPiece(text, piece);
  cleanTree(tree);
  const view = new PageView(frame);
  const setting = {
    orientation: "default",
    direction: "ltr",
    isFromRight: false,
    isDark: false,
    layout: "",
  } as const;
  view.fill({ text, piece, tree, sheets: [] }, measureWindow("single", undefined), setting, "");
  await view.settle();
  view.shownRange();
  view.document.body.replaceChildren();
}
