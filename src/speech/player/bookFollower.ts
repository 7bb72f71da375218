// Connects the player with the open book: provides the chapters' texts, and highlights the sentence that is being read.
// While the app is in the background the book does not move. The texts then come from the prefetched chapters, and the
// position is stored for later.

import { ConfigService } from "@/kit/settings/configService";
import { buildTtsHighlightStyle } from "@/kit/settings/highlightSettings";
import { checkReachPageEnd } from "@/kit/text/sentences";
import { type TtsLocation, WebViewUtil } from "@/reader/bridge/webViewUtil";
import { forgetListeningPlace, listeningPlace } from "@/reader/session/listeningPlace";
import type { ReadingSession } from "@/reader/session/readingSession";
import { useManagerStore } from "@/stores/managerStore";
import { useReaderStore } from "@/stores/readerStore";
import type { SpeechNode } from "./clipList";
import type { Chapter } from "./player";

/**
 * "inactive" counts as not in front, so the page is left alone in that state too.
 */
const isInFront = () => useManagerStore.getState().appState === "active";

export class BookFollower {
  constructor(
    private readonly session: ReadingSession,
    private readonly onPrefetched: (chapter: Chapter) => void,
  ) {}

  chapterCount(): number {
    return this.session.documentCount;
  }

  /**
   * Without a chapter it asks for the texts of the place where the book is now. With one, it
   * either hands over the prefetched chapter at once through `onPrefetched` or moves the book
   * there first.
   */
  requestChapter(chapter?: number): void {
    const { webView } = this.session;
    if (chapter !== undefined) {
      const { backgroundAudioNodeList, backgroundChapterDocIndex } = useReaderStore.getState();
      // The list begins with the chapter after `backgroundChapterDocIndex`: if that is 4, chapter
      // 5 is at 0 and chapter 7 at 2. A chapter outside the list gives undefined and is requested
      // from the web view.
      const fetched = backgroundAudioNodeList?.[chapter - backgroundChapterDocIndex - 1];
      if (fetched && !isInFront()) {
        this.onPrefetched({ index: chapter, blocks: fetched.rawAudioText });
        return;
      }
      WebViewUtil.goToChapterDocIndex(webView, chapter);
    }
    WebViewUtil.visibleText(webView);
    WebViewUtil.audioText(webView);
  }

  fetchAhead(): void {
    WebViewUtil.getRestAudioText(this.session.webView, this.session.isConvertedScan);
  }

  /**
   * `after` is the index of the sentence to go on from. Leave it out after a jump, and the page
   * scrolls straight to the new sentence.
   */
  follow(chapter: number, nodes: readonly SpeechNode[], index: number, after?: number): void {
    const { webView, book, isPaginated } = this.session;
    const text = nodes[index]?.text ?? "";
    if (!isInFront()) {
      const location: TtsLocation = { chapterDocIndex: chapter, text, timestamp: Date.now() };
      ConfigService.setObjectConfig(book.key, location, "ttsLocation", false);
      return;
    }
    const { visibleNodeList } = useReaderStore.getState();
    if (after === undefined || visibleNodeList.length === 0) {
      this.#show(chapter, text);
      return;
    }
    // Silent sentences may have been skipped in between.
    const endsPage = (_: unknown, step: number) => checkReachPageEnd(after + step, nodes, visibleNodeList);
    // Going from sentence 3 to 6 checks 3, 4 and 5, but not 6, which is only about to be read.
    // `some` stops at the first match, so the page turns once at most.
    if (!isPaginated && nodes.slice(after, index).some(endsPage)) WebViewUtil.nextPage(webView);
    this.mark({ text });
  }

  mark({ text }: { text: string }): void {
    WebViewUtil.highlightAudioNode(this.session.webView, text, buildTtsHighlightStyle());
  }

  unmark(): void {
    WebViewUtil.highlightAudioNode(this.session.webView, "", "");
  }

  /** Goes to the position that reading reached in the background. */
  catchUp(): void {
    const { key } = this.session.book;
    const location = listeningPlace(key);
    if (!location?.text) return;
    // Dropped once used, or a later call would pull the book back to this old place.
    forgetListeningPlace(key);
    // `#show` compares chapters strictly, so a chapter held as the text "3" would differ from the
    // number 3 and cause a needless jump.
    this.#show(Number(location.chapterDocIndex), location.text);
  }

  #show(chapter: number, text: string): void {
    const { webView } = this.session;
    if (chapter !== useReaderStore.getState().currentChapterDocIndex) {
      WebViewUtil.goToChapterDocIndex(webView, chapter);
    }
    WebViewUtil.scrollToText(webView, text);
    this.mark({ text });
    // Requested after the scroll, since that changes which sentences are on the screen.
    WebViewUtil.visibleText(webView);
  }
}
