// PPTX: a zip archive with an XML file for each slide.

import { BookError } from "../../host";
import { nextTask } from "../../nextTask";
import { engineErrorTexts } from "../../protocol";
import type { OpenBook } from "../book";
import { isOutside } from "../links";
import { packageMetadata } from "../office/properties";
import { soundSize } from "../paged/pagedBook";
import {
  attribute,
  child,
  children,
  descendants,
  flag,
  type Maybe,
  numeric,
  readXml,
  relationsOf,
  targetOf,
} from "../paged/xml";
import { pageHref } from "../pageList";
import { pixelsOfEmu } from "../slides/slide";
import { type Slide, slideBook } from "../slides/slideBook";
import { Deck, inherited, type Setting } from "./deck";
import { fillIn, themeFill } from "./looks";
import { itemsIn, placeholderOf, roleOf } from "./shapes";

/**
 * Only the titles are read for every slide up front. The shapes of a slide are built by `slide`,
 * which is handed over as a function together with the size and the titles.
 */
export const openPptx: OpenBook = async ({ archive }) => {
  if (!archive) throw new BookError(engineErrorTexts.damaged);
  const deck = new Deck(archive);
  const main = await deck.read(
    targetOf(await relationsOf(archive, ""), "officeDocument") ?? "ppt/presentation.xml",
  );
  const presentation = main?.root;
  // The order of the list in the presentation counts, not the file names. Entries without a
  // target, or for which the archive reports no size, are dropped here, so every slide index below
  // is a position in this filtered list.
  const paths = children(child(presentation, "sldIdLst"))
    .map((entry) => deck.target(entry, "id") ?? "")
    .filter((path) => archive.size(path));
  const side = (name: string, usual: number) =>
    pixelsOfEmu(numeric(child(presentation, "sldSz"), name) ?? usual);
  const titles: string[] = [];
  for (const path of paths) {
    titles.push(titleOf(await readXml(archive, path)));
    if (titles.length % 10 === 0) await nextTask();
  }

  // Returns undefined if the link leads to no slide. On the first slide, "previousslide" gives -1,
  // and `paths[-1]` is undefined.
  function hrefOf(link: Maybe, from: number): string | undefined {
    const target = deck.target(link, "id") ?? "";
    if (isOutside(target)) return target;
    const jumps = {
      firstslide: 0,
      previousslide: from - 1,
      nextslide: from + 1,
      lastslide: paths.length - 1,
    };
    const jump = Object.entries(jumps).find(([name]) => attribute(link, "action")?.endsWith(`=${name}`));
    // With `??`, the index 0 of "firstslide" is kept. The search by path is only for links without
    // a known jump.
    const index = jump?.[1] ?? paths.indexOf(target);
    return paths[index] && pageHref(index);
  }

  async function slide(index: number): Promise<Slide> {
    const own = await deck.read(paths[index]);
    const layout = await deck.shared(own, "slideLayout");
    const master = await deck.shared(layout, "slideMaster");
    const pages = [own?.root, layout?.root, master?.root];
    const setting: Setting = {
      deck,
      number: index + (numeric(presentation, "firstSlideNum") ?? 1),
      presentation,
      layout: layout?.root,
      master: master?.root,
      theme: child((await deck.shared(master, "theme"))?.root, "themeElements"),
      colorMap: inherited(
        pages,
        (page) => child(page, "clrMapOvr", "overrideClrMapping") ?? child(page, "clrMap"),
      ),
      tableStyles: (await deck.shared(main, "tableStyles"))?.root,
      hrefOf: (link) => hrefOf(link, index),
    };
    const back = inherited(pages, (page) => child(page, "cSld", "bg"));
    // Can only be set once `setting` exists, because resolving the fill takes the setting itself.
    // It must come before `itemsIn`, as shapes with `useBgFill` take their fill from it.
    setting.background = fillIn(child(back, "bgPr"), setting) ?? themeFill(child(back, "bgRef"), setting);
    const slide: Slide = { background: setting.background, items: [] };
    // Goes from the slide to the master and puts the items of each page in front of the earlier
    // ones, so the list ends up as master, layout, slide. `showMasterSp` is checked after a page's
    // own items were added: on the slide it leaves out layout and master, on the layout only the
    // master.
    for (const page of pages) {
      slide.items = [
        ...(await itemsIn(child(page, "cSld", "spTree"), setting, page !== own?.root)),
        ...slide.items,
      ];
      if (flag(page, "showMasterSp") === false) break;
    }
    return slide;
  }

  return slideBook({
    metadata: await packageMetadata(archive),
    size: soundSize(side("cx", 9_144_000), side("cy", 6_858_000)),
    titles,
    slide,
    picture: archive.read,
  });
};

function titleOf(slide: Maybe): string {
  const title = descendants(slide, "sp").find((shape) => roleOf(placeholderOf(shape)) === "title");
  // Paragraphs and line breaks become spaces, so that words on separate lines don't run together.
  // The paragraphs "Sales" and "Costs" give " Sales Costs", with a space in front.
  const parts = descendants(title, "*").map(({ localName, textContent }) =>
    localName === "t" ? textContent : /^(p|br)$/.test(localName) ? " " : "",
  );
  return parts.join("");
}
