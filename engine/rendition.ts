// The page object `rendition`: all operations that the app can call, those of the reader and of the features.

import { makeFeatures } from "./features";
import type { LocationLike, Rendition } from "./protocol";
import type { Reader } from "./reader";

/**
 * Calls each feature maker once with the reader and gathers the operations of the resulting
 * features into one object, next to the built-in moves and appearance settings. Later sources win:
 * a feature's operation replaces a built-in one of the same name, and a later feature's replaces
 * an earlier one's.
 */
export function createRendition(reader: Reader): Partial<Rendition> {
  const operations = makeFeatures.map((make) => {
    const feature = make(reader);
    reader.features.push(feature);
    return feature.operations;
  });
  // A feature may have no operations, since Object.assign skips undefined sources.
  return Object.assign({}, moves(reader), appearance(reader), ...operations);
}

function moves(reader: Reader) {
  const { locations } = reader;
  return {
    goToPosition: (location: string) => {
      // Parsed before reader.do is called, so malformed JSON throws straight to the caller. The
      // text "null" becomes an empty location.
      const parsed: LocationLike = JSON.parse(location) ?? {};
      reader.do(() => reader.goToLocation(parsed));
    },
    goToXpath: (xpath: string) => reader.do(() => reader.goToXpath(xpath)),
    // Answers only for positions that isRecut reports: their names map to what findAgain returns,
    // or to -1 if it finds nothing. Without a view or its text, the result is empty.
    findMoved: (positions: Record<string, string>) =>
      reader.run(() => {
        const text = reader.view?.text;
        const found = Object.entries(positions).flatMap(([name, position]) => {
          const location: LocationLike = JSON.parse(position) ?? {};
          const isMoved = locations.isRecut(location, Number(location.chapterDocIndex));
          return text && isMoved ? [[name, locations.findAgain(text, location) ?? -1] as const] : [];
        });
        return Object.fromEntries(found);
      }),
    goToChapter: (index: number, href: string, label: string) =>
      reader.run(() => {
        // "ch2.xhtml#s1" gives "s1"; without a "#" the id is empty, as in goToChapterDocIndex.
        const id = href.includes("#") ? href.slice(href.indexOf("#") + 1) : "";
        return reader.goToChapter(index, id, label);
      }),
    goToChapterDocIndex: (index: number) => reader.do(() => reader.goToAnchor(index, "")),
    goToPercentage: (fraction: number) => reader.run(() => reader.goToFraction(fraction)),
    next: () => reader.do(() => reader.step(1)),
    prev: () => reader.do(() => reader.step(-1)),
    slideTo: (direction: "left" | "right") => reader.do(() => reader.step(direction === "right" ? 1 : -1)),
    nextChapter: () => reader.do(() => reader.turnChapter(1)),
    prevChapter: () => reader.do(() => reader.turnChapter(-1)),
    getProgress: () =>
      reader.run(() => (reader.view ? reader.progress(reader.view) : { currentPage: 0, totalPage: 0 })),
    refreshContent: () => reader.run(() => locations.chapterList),
  } satisfies Partial<Rendition>;
}

function appearance(reader: Reader) {
  return {
    // Pages slide side by side and do not overlap, so they need no background of their own.
    addPageAnimation: () => undefined,
    setStyle: (css: string) => reader.do(() => reader.setStyle(css)),
    displayFontUrl: (family: string, url: string) => reader.run(() => reader.addFont(family, url)),
    // Bare base64 is labelled as a TrueType font, while a complete data URL passes unchanged.
    displayFontBase64: (family: string, data: string) =>
      reader.run(() =>
        reader.addFont(family, data.startsWith("data:") ? data : `data:font/ttf;base64,${data}`),
      ),
  } satisfies Partial<Rendition>;
}
