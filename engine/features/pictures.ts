// Pictures for the app's image viewer: the one that was tapped, and all pictures of its chapter.

import { pictureSource, pictureUrl } from "../book/cover";
import { resolvePath } from "../book/links";
import type { Feature } from "../feature";
import { post } from "../host";
import type { Reader } from "../reader";
import type { PageView } from "../view/pageView";
import { tapped } from "../view/tapped";

/** Smaller pictures are symbols in the text. */
const smallest = 32;

export function pictures(reader: Reader): Feature {
  /** Always the same data URL for a picture, since the app looks up the tapped one in the chapter's list. */
  const urlOf = async (source: string, base: string): Promise<string> => {
    const isInside = !/^(data|blob):/.test(source);
    const address = isInside ? (await reader.resources.picture(resolvePath(base, source).path))?.url : source;
    return address ? pictureUrl(await (await fetch(address)).blob()).catch(() => "") : "";
  };

  return {
    attach: (view) =>
      view.document.addEventListener("click", (event) => {
        const picture = tapped<Element>(event, "img, image");
        const source = pictureSource(picture);
        if (!picture || !source || !isForViewing(view, picture, event)) return;
        event.stopImmediatePropagation();
        urlOf(source, "").then(
          (imgSrc) => imgSrc && post({ event: "view-image", imgSrc }),
          (error) => console.warn("Unreadable picture", error),
        );
      }),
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

/** On a page that consists of a picture, only a tap in the middle opens the viewer. The sides turn the page. */
function isForViewing(view: PageView, picture: Element, { clientX }: MouseEvent): boolean {
  const { width, height } = picture.getBoundingClientRect();
  const { width: pageWidth, height: pageHeight, mode } = view.geometry;
  if (width < smallest && height < smallest) return false;
  if (width < pageWidth * 0.7 || height < pageHeight * 0.7) return true;
  return mode !== "page" && clientX > pageWidth / 3 && clientX < (pageWidth * 2) / 3;
}
