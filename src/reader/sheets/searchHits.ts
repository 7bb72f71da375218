// Helpers for the hits of a search in the open book.

import type { LocationLike, SearchHit } from "@engine/protocol";
import { textRuleMatcher } from "@/kit/text/textRules";
import { readLocation } from "../messages/position";

/** Splits an excerpt at the search term, ignoring case. Every second piece is the term. */
export function splitAtTerm(excerpt: string, term: string): string[] {
  const matcher = term && textRuleMatcher({ pattern: term, matchType: "plain" });
  return matcher ? excerpt.split(new RegExp(`(${matcher.source})`, "i")) : [excerpt];
}

export function placeOfHit(hit: SearchHit): LocationLike {
  const location = readLocation(hit.cfi);
  // A CFI is exact, so the engine shall ignore the character offset.
  return location.cfi ? { ...location, count: "ignore" } : location;
}

/** The index of the first hit at or after a place, else of the last hit. The hits are in reading order. */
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
