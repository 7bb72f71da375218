// Pictures for the app's image viewer: the one that was tapped, and all pictures of its chapter. A page that is a picture
// needs its taps to turn the page and to bring up the menu, so there the picture is shown after a long press.

import { pictureSource, pictureUrl } from "../book/cover";
import { resolvePath } from "../book/links";
import type { Feature } from "../feature";
import { post } from "../host";
import type { Reader } from "../reader";
import { PICTURE } from "../text/sectionText";
import type { PageView } from "../view/pageView";
import { tapped } from "../view/tapped";

/** Smaller pictures are symbols in the text. */
const smallest = 32;
/** The time that makes a press a long one, in milliseconds, and the movement that ends it. */
const holdTime = 500;
const holdReach = 10;

export function pictures(reader: Reader): Feature {
  /** Always the same data URL for a picture, since the app looks up the tapped one in the chapter's list. */
  const urlOf = async (source: string, base: string): Promise<string> => {
    const isInside = !/^(data|blob):/.test(source);
    const address = isInside ? (await reader.resources.picture(resolvePath(base, source).path))?.url : source;
    return address ? pictureUrl(await (await fetch(address)).blob()).catch(() => "") : "";
  };

  const show = (source: string) =>
    urlOf(source, "").then(
      (imgSrc) => imgSrc && post({ event: "view-image", imgSrc }),
      (error) => console.warn("Unreadable picture", error),
    );

  return {
    attach: (view) => {
      const doc = view.document;
      let hold: { x: number; y: number; timer: ReturnType<typeof setTimeout> } | undefined;
      let hasShown = false;
      const letGo = () => {
        clearTimeout(hold?.timer);
        hold = undefined;
      };
      doc.addEventListener("pointerdown", (event) => {
        letGo();
        hasShown = false;
        const source = sourceAt(view, event, "hold");
        if (!source || event.button) return;
        const finish = () => {
          hasShown = true;
          void show(source);
        };
        hold = { x: event.screenX, y: event.screenY, timer: setTimeout(finish, holdTime) };
      });
      doc.addEventListener("pointermove", ({ screenX, screenY }) => {
        if (hold && Math.hypot(screenX - hold.x, screenY - hold.y) > holdReach) letGo();
      });
      doc.addEventListener("pointerup", letGo);
      doc.addEventListener("pointercancel", letGo);
      // A finger that is held still would open the browser's own menu for the picture.
      doc.addEventListener("contextmenu", (event) => hold && event.preventDefault());
      doc.addEventListener("click", (event) => {
        const source = hasShown ? "" : sourceAt(view, event, "tap");
        if (!hasShown && !source) return;
        event.stopImmediatePropagation();
        if (source) void show(source);
      });
    },
    operations: {
      getImageList: async (index) => {
        const section = reader.book.sections[index];
        if (!section) return [];
        const sources = [...(await section.load()).querySelectorAll("img, image")].map(pictureSource);
        const urls = sources.map((source) => (source ? urlOf(source, section.href) : ""));
        return (await Promise.all(urls)).filter(Boolean);
      },
    },
  };
}

/** The picture under the pointer, if this kind of press shows it. */
function sourceAt(view: PageView, event: MouseEvent, press: "tap" | "hold"): string | undefined {
  const picture = tapped<Element>(event, "img, image");
  const source = pictureSource(picture);
  if (!picture || !source) return undefined;
  const { left, right, width, height } = picture.getBoundingClientRect();
  const page = view.geometry;
  if (width < smallest && height < smallest) return undefined;
  const isInMiddle = left < page.width / 2 && right > page.width / 2;
  const isPage = (isInMiddle && height >= page.height * 0.7) || isAlone(view);
  // Fixed pages are zoomed instead.
  if (isPage && page.mode === "page") return undefined;
  return isPage === (press === "hold") ? source : undefined;
}

/** Whether the page has one picture and no text. */
function isAlone(view: PageView): boolean {
  const { start, end } = view.shownRange();
  return view.units.slice(start, end).trim() === PICTURE;
}
