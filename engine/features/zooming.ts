// Zooming of fixed pages. The double tap is handled with the other taps.

import type { Feature } from "../feature";
import { FixedReader } from "../fixedReader";
import { post } from "../host";
import type { Reader } from "../reader";
import type { PageView } from "../view/pageView";

/** Zooming and panning have ended after this time without movement. */
const restTime = 200;

export function zooming(reader: Reader): Feature {
  if (!(reader instanceof FixedReader) || reader.book.layout !== "pre-paginated") return {};
  const { strip } = reader;
  const closing = new AbortController();
  // Each frame has its own `touch-action`.
  const freeFingers = (view: PageView) => {
    view.document.documentElement.style.touchAction = strip.zoom.isZoomed ? "pan-x pan-y" : "";
  };
  strip.zoom.watch(document, closing.signal);
  let rest: ReturnType<typeof setTimeout> | undefined;
  /** The part of the page that the user has moved to belongs to the place. */
  const tellSoon = () => {
    clearTimeout(rest);
    rest = setTimeout(() => {
      if (!strip.viewpoint.isMovedByUser) return;
      reader.do(() => {
        const bookLocation = reader.updatePlace();
        if (bookLocation) post({ event: "scroll-text", bookLocation });
      });
    }, restTime);
  };
  strip.zoom.onChange = () => {
    strip.views.forEach(freeFingers);
    strip.sharpenSoon();
    tellSoon();
  };
  // In a strip, `scrolling` tells of this.
  if (!strip.isScrolled)
    strip.element.addEventListener("scroll", tellSoon, { passive: true, signal: closing.signal });
  return {
    attach: (view) => strip.zoom.watch(view.document, closing.signal, (point) => view.inWindow(point)),
    decorate: freeFingers,
    close: () => {
      closing.abort();
      clearTimeout(rest);
    },
  };
}
