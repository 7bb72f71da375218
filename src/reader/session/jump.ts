// Jumps within the open book, with a way back.

import type { ChapterItem, LocationLike } from "@engine/protocol";
import { useManagerStore } from "@/stores/managerStore";
import { useReaderStore } from "@/stores/readerStore";
import { WebViewUtil } from "../bridge/webViewUtil";
import { savedLocation } from "../messages/position";
import { hideControls } from "./controls";
import { forgetListeningPlace, listeningPlace } from "./listeningPlace";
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

/** `from` is the place to return to, by default the one where the user is reading. */
export function beginJump(from?: LocationLike | null): void {
  const { key } = useManagerStore.getState().currentBook;
  forgetListeningPlace(key);
  keepWayBack(key, from ?? savedLocation(key) ?? {});
}

export function jumpBack(): void {
  const { webviewRef, returnPosition } = useReaderStore.getState();
  const { key } = useManagerStore.getState().currentBook;
  if (returnPosition) WebViewUtil.goToPosition(webviewRef, returnPosition);
  dropWayBack(key);
  // A look at a note has left it.
  WebViewUtil.goToTtsLocation(webviewRef, listeningPlace(key), key);
}
