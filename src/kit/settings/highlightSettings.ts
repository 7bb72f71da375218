// The user's highlight styles for new notes, for the sentence being read aloud, and for search results.

import {
  buildHighlightStyleForType,
  formatHighlightValue,
  getHighlightValue,
  type HighlightValue,
} from "../text/highlightUtil";
import { ConfigService } from "./configService";
import { setting } from "./setting";

/**
 * An empty stored value gives the default from `readerSettings`, so the parser gets a style even
 * before the user has chosen one.
 */
export function getNoteHighlightString(): string {
  return setting("noteHighlight");
}

export function getTtsHighlightString(): string {
  return setting("ttsHighlight");
}

export function getSearchHighlightString(): string {
  return setting("searchHighlight");
}

/**
 * Only "vertical" counts; "default" and "horizontal" both give false. It is a function so that the
 * setting is read at each call, not once at import.
 */
const isTextVertical = () => setting("textOrientation") === "vertical";

export const getNoteHighlightValue = () => getHighlightValue(getNoteHighlightString());
/** @public */
export const getTtsHighlightValue = () => getHighlightValue(getTtsHighlightString());
/** @public */
export const getSearchHighlightValue = () => getHighlightValue(getSearchHighlightString());

/**
 * The reverse of `getNoteHighlightValue`: type "wavy" with colour "#60A5FA" is stored as
 * "wavy-#60A5FA".
 */
export function saveNoteHighlightValue(value: HighlightValue): void {
  ConfigService.setReaderConfig("noteHighlight", formatHighlightValue(value));
}

/** @public */
export function saveTtsHighlightValue(value: HighlightValue): void {
  ConfigService.setReaderConfig("ttsHighlight", formatHighlightValue(value));
}

/** @public */
export function saveSearchHighlightValue(value: HighlightValue): void {
  ConfigService.setReaderConfig("searchHighlight", formatHighlightValue(value));
}

/**
 * The default for `isVertical` is evaluated whenever the argument is left out, so a changed
 * orientation shows in the next style built.
 */
export function buildTtsHighlightStyle(isBoxStyle = false, isVertical = isTextVertical()): string {
  return buildHighlightStyleForType(getTtsHighlightString(), isBoxStyle, isVertical);
}

export function buildSearchHighlightStyle(isBoxStyle = false, isVertical = isTextVertical()): string {
  return buildHighlightStyleForType(getSearchHighlightString(), isBoxStyle, isVertical);
}
