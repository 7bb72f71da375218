// Speed reading: a highlight moves from word to word at the chosen speed, and pages turn automatically. It starts with
// a button and pauses at every touch, so that it does not run behind a menu.

import type { Feature } from "../feature";
import type { Reader } from "../reader";
import type { Span } from "../text/blocks";
import { paragraphsIn, spokenText } from "../text/paragraphs";
import { wordsOf } from "../text/words";
import { boxesOf } from "../view/lines";
import type { PageView } from "../view/pageView";

const buttonLook =
  "position:fixed;z-index:2;right:24px;bottom:28px;width:48px;height:48px;padding:0;border:0;border-radius:24px;" +
  "font:22px/48px sans-serif;color:#fff;background:rgba(0,0,0,0.55);cursor:pointer";
const markLook =
  "position:fixed;z-index:1;left:0;top:0;pointer-events:none;border-radius:3px;background:#f3a6a68c;visibility:hidden";
/** If the page turns this soon after a touch, the touch was meant to turn it, and reading continues. */
const turnTime = 1000;

export function speedReading(reader: Reader): Feature {
  if (reader.options.isSpeedReading !== "yes" || reader.book.layout === "pre-paginated") return {};
  const speed = Math.max(50, Number(reader.options.speedReadingSpeed) || 300);
  const mark = document.createElement("div");
  mark.style.cssText = markLook;
  // Blends the highlight so that dark text stays dark.
  if (reader.options.isDarkMode !== "yes") mark.style.mixBlendMode = "multiply";
  const button = document.createElement("button");
  button.style.cssText = buttonLook;
  // A symbol that screen readers announce in the user's language.
  button.textContent = "▶\ufe0e";
  document.body.append(mark, button);

  let words: Span[] = [];
  let next = 0;
  let timer: ReturnType<typeof setTimeout> | undefined;
  let stoppedAt = 0;

  const stop = () => {
    if (timer === undefined) return;
    clearTimeout(timer);
    timer = undefined;
    stoppedAt = Date.now();
    button.hidden = false;
  };
  const run = () => {
    button.hidden = true;
    clearTimeout(timer);
    timer = setTimeout(advance, 60_000 / speed);
  };
  const advance = () => {
    const view = reader.view;
    const word = words[next++];
    if (!view || document.visibilityState === "hidden") return stop();
    if (word) {
      showAt(view, word);
      return run();
    }
    reader.do(async () => {
      const { section, offset } = reader.place;
      await reader.turn(1);
      if (reader.place.section === section && reader.place.offset === offset) stop();
    });
  };
  const showAt = (view: PageView, word: Span) => {
    const [box] = boxesOf(view, word);
    mark.style.visibility = box ? "visible" : "hidden";
    if (!box) return;
    mark.style.transform = `translate(${box.left - 2}px,${box.top}px)`;
    mark.style.width = `${box.right - box.left + 4}px`;
    mark.style.height = `${box.bottom - box.top}px`;
  };
  button.addEventListener("click", (event) => {
    event.stopPropagation();
    run();
  });
  document.addEventListener("pointerdown", stop);

  return {
    attach: (view) => view.document.addEventListener("pointerdown", stop),
    moved: async (view) => {
      await reader.stage.atRest();
      if (reader.view !== view) return;
      words = view.geometry.mode === "page" ? [] : wordsOnPage(view);
      next = Math.max(
        0,
        words.findIndex(({ end }) => end > reader.place.offset),
      );
      mark.style.visibility = "hidden";
      if (timer !== undefined || Date.now() - stoppedAt < turnTime) run();
    },
    close: () => {
      clearTimeout(timer);
      document.removeEventListener("pointerdown", stop);
      mark.remove();
      button.remove();
    },
  };
}

function wordsOnPage(view: PageView): Span[] {
  return paragraphsIn(view.text, view.shownRange()).flatMap((span) => {
    const text = spokenText(view.text, span);
    return wordsOf(text.text).map((word) => text.spanOf(word.start, word.end));
  });
}
