// Jumps within the open book, with a way back.

import type { ChapterItem, LocationLike } from "@engine/protocol";
import { ConfigService } from "@/kit/settings/configService";
import { useManagerStore } from "@/stores/managerStore";
import { useReaderStore } from "@/stores/readerStore";
import { WebViewUtil } from "../bridge/webViewUtil";
import { savedLocation } from "../messages/position";
import { hideControls } from "./controls";
import { dropWayBack, keepWayBack } from "./wayBack";

export function jumpToChapter({ index, href, label }: ChapterItem): void {
  const { webviewRef } = useReaderStore.getState();
  if (webviewRef?.current) {
    beginJump();
    WebViewUtil.goToChapter(webviewRef, index, href, label);
  }
  // The comic and PDF readers follow these fields.
  useReaderStore.setState({ currentChapterDocIndex: index, pageTarget: { href } });
  hideControls();
}

export function jumpToLocation(location: LocationLike): void {
  const { webviewRef } = useReaderStore.getState();
  const page = Number.parseInt(String(location.chapterDocIndex), 10);
  if (!webviewRef?.current) {
    const pageTarget = { pagePart: String(location.pagePart ?? "") };
    if (page >= 0) useReaderStore.setState({ currentChapterDocIndex: page, pageTarget });
  } else if (Object.keys(location).length > 0) {
    beginJump();
    WebViewUtil.goToPosition(webviewRef, location);
  }
  hideControls();
}

/** The engine reports its new position itself. The other readers follow `currentChapterDocIndex`. */
export function goToPercentage(value: number): void {
  const { webviewRef, pageCount, setCurrentChapterDocIndex } = useReaderStore.getState();
  if (webviewRef?.current) WebViewUtil.goToPercentage(webviewRef, value / 100);
  else setCurrentChapterDocIndex(Math.max(0, Math.min(Math.floor((pageCount * value) / 100), pageCount - 1)));
}

/** `from` is the place to return to, by default the current page. */
export function beginJump(from?: LocationLike | null): void {
  const { key } = useManagerStore.getState().currentBook;
  forgetListeningPlace(key);
  keepWayBack(key, from ?? savedLocation(key) ?? {});
}

/** Forgets the place that read-aloud reached in the background: going there would undo the jump. */
export function forgetListeningPlace(bookKey: string): void {
  if (ConfigService.getObjectConfig(bookKey, "ttsLocation", null)) {
    ConfigService.deleteObjectConfig(bookKey, "ttsLocation");
  }
}

export function jumpBack(): void {
  const { webviewRef, returnPosition } = useReaderStore.getState();
  if (returnPosition) WebViewUtil.goToPosition(webviewRef, returnPosition);
  dropWayBack(useManagerStore.getState().currentBook.key);
}
