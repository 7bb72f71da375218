// The hits of a search in the open book, as the sheet shows and follows them.

import type { LocationLike, SearchHit } from "@engine/protocol";
import { textRuleMatcher } from "@/kit/text/textRules";
import { readLocation } from "../messages/position";

/** An excerpt cut at the term, in any letter case: every second piece is the term. */
export function splitAtTerm(excerpt: string, term: string): string[] {
  const matcher = term && textRuleMatcher({ pattern: term, matchType: "plain" });
  return matcher ? excerpt.split(new RegExp(`(${matcher.source})`, "i")) : [excerpt];
}

export function placeOfHit(hit: SearchHit): LocationLike {
  const location = readLocation(hit.cfi);
  // Where there is an exact name for the place, the offset has no say.
  return location.cfi ? { ...location, count: "ignore" } : location;
}

/** The first hit from a place on, or else the last one. They stand in the order of the book. */
export function nearestHit(hits: readonly SearchHit[], place: LocationLike): number {
  const isBefore = ({ cfi }: SearchHit) => {
    const { chapterDocIndex, count } = readLocation(cfi);
    return (
      (Number(chapterDocIndex) - Number(place.chapterDocIndex) || Number(count) - Number(place.count)) < 0
    );
  };
  const at = hits.findIndex((hit) => !isBefore(hit));
  return at < 0 ? hits.length - 1 : at;
}
