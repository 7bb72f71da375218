// A formula in TeX, set by the browser as MathML. It takes the colour and size of the text that it stands in.

import { useLayoutEffect, useRef } from "react";
import temml from "temml";

export function Formula({ tex, isBlock }: { tex: string; isBlock: boolean }) {
  const place = useRef<HTMLSpanElement>(null);
  useLayoutEffect(() => {
    if (!place.current) return;
    try {
      // The text is foreign: no links and pictures, and no box larger than a few lines.
      temml.render(tex, place.current, {
        displayMode: isBlock,
        throwOnError: true,
        trust: false,
        maxSize: [10, 160],
      });
    } catch {
      place.current.textContent = tex;
    }
  }, [tex, isBlock]);
  return <span ref={place} dir="ltr" />;
}
