// Links in the text: to a website, to another place in the book, or to a footnote, which is shown in a sheet.

import { resolveLink } from "../book/links";
import type { Feature } from "../feature";
import { post } from "../host";
import type { Reader } from "../reader";
import { footnoteOf } from "../text/footnotes";
import { tapped } from "../view/tapped";

const xlink = "http://www.w3.org/1999/xlink";

export function links(reader: Reader): Feature {
  const go = async (link: Element, section: number, id: string) => {
    const text = await reader.textOf(section);
    const target = id ? text.elementOfId(id) : null;
    const footnote = target && footnoteOf(link, target);
    if (footnote) {
      post({ event: "link-clicked", isShowMenu: true, footnote });
      return;
    }
    // Must come first: the app takes the next position for the target of the jump.
    post({ event: "link-clicked", redirectChapter: true, bookLocation: reader.location });
    await reader.goToAnchor(section, id);
  };

  return {
    attach: (view) =>
      view.document.addEventListener("click", (event) => {
        const link = tapped<Element>(event, "a, area");
        const href = link?.getAttribute("href") ?? link?.getAttributeNS(xlink, "href");
        const base = reader.book.sections[view.text.index]?.href ?? "";
        const target = href ? resolveLink(reader.book, base, href) : null;
        if (!link || !target) return;
        event.stopImmediatePropagation();
        if (target.kind === "outside") post({ event: "link-clicked", external: true, href: target.href });
        else reader.do(() => go(link, target.section, target.id));
      }),
  };
}
