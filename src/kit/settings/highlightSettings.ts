// The highlight styles that the user chose: for new notes, for the sentence read aloud, for search hits.

import {
  buildHighlightStyleForType,
  formatHighlightValue,
  getHighlightValue,
  type HighlightValue,
} from "../text/highlightUtil";
import { ConfigService } from "./configService";

export function getNoteHighlightString(): string {
  return ConfigService.getReaderConfig("noteHighlight") || "background-#FEF3CD";
}

export function getTtsHighlightString(): string {
  return ConfigService.getReaderConfig("ttsHighlight") || "background-#F3C9C9";
}

export function getSearchHighlightString(): string {
  return ConfigService.getReaderConfig("searchHighlight") || "background-#F3C9C9";
}

export const getNoteHighlightValue = () => getHighlightValue(getNoteHighlightString());
export const getTtsHighlightValue = () => getHighlightValue(getTtsHighlightString());
export const getSearchHighlightValue = () => getHighlightValue(getSearchHighlightString());

export function saveNoteHighlightValue(value: HighlightValue): void {
  ConfigService.setReaderConfig("noteHighlight", formatHighlightValue(value));
}

export function saveTtsHighlightValue(value: HighlightValue): void {
  ConfigService.setReaderConfig("ttsHighlight", formatHighlightValue(value));
}

export function saveSearchHighlightValue(value: HighlightValue): void {
  ConfigService.setReaderConfig("searchHighlight", formatHighlightValue(value));
}

export function buildTtsHighlightStyle(isBoxStyle: boolean, isVertical: boolean): string {
  return buildHighlightStyleForType(getTtsHighlightString(), isBoxStyle, isVertical);
}

export function buildSearchHighlightStyle(isBoxStyle: boolean, isVertical: boolean): string {
  return buildHighlightStyleForType(getSearchHighlightString(), isBoxStyle, isVertical);
}
