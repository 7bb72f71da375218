// Zooming of fixed pages. The double tap is handled with the other taps.

import type { Feature } from "../feature";
import { FixedReader } from "../fixedReader";
import type { Reader } from "../reader";
import type { PageView } from "../view/pageView";

export function zooming(reader: Reader): Feature {
  if (!(reader instanceof FixedReader) || reader.book.layout !== "pre-paginated") return {};
  const { strip } = reader;
  const closing = new AbortController();
  // Each frame has its own `touch-action`.
  const freeFingers = (view: PageView) => {
    view.document.documentElement.style.touchAction = strip.zoom.isZoomed ? "pan-x pan-y" : "";
  };
  strip.zoom.watch(document, closing.signal);
  strip.zoom.onChange = () => {
    strip.views.forEach(freeFingers);
    strip.sharpenSoon();
  };
  return {
    attach: (view) =>
      strip.zoom.watch(view.document, closing.signal, ({ x, y }) => {
        const { left, top } = view.frame.getBoundingClientRect();
        return { x: left + x * view.scale, y: top + y * view.scale };
      }),
    decorate: freeFingers,
    close: () => closing.abort(),
  };
}
