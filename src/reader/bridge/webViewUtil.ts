// The app's commands to the reader engine. Each injects a short script into the web view and returns nothing: replies
// arrive later as messages (`messages/receive.ts`). A script that fails posts {error} without an event.

import type {
  BookOpenOptions,
  ChapterItem,
  LocationLike,
  NearbyTexts,
  NoteRecord,
  Progress,
  Rendition,
  SearchHit,
  TapZones,
  YesNo,
} from "@engine/protocol";
import { ConfigService } from "@/kit/settings/configService";
import { setting } from "@/kit/settings/setting";
import type { WebViewRef } from "@/stores/readerStore";
import { getMarginCss, getReaderCss } from "./styleHelper";

/**
 * `goToTtsLocation` acts only if both the chapter and a non-empty text are there, though every
 * field is optional here.
 */
export interface TtsLocation {
  chapterDocIndex?: string | number;
  text?: string;
  timestamp?: number;
}

/** The replies that the injected scripts post. */
export type ReplyMessage =
  | { event: "script-loaded" | "style-loaded" | "font-loaded" | "event-loaded" }
  | { event: "next-page" | "prev-page" | "slide-to-page" | "next-chapter" | "prev-chapter" }
  | { event: "clear-selection" | "record" }
  | { event: "image-list"; imageList?: string[] }
  | { event: "visible-text"; nodeList: string[] }
  | { event: "audio-text"; nodeList: string[]; startIndex: number; chapterDocIndex: number }
  | { event: "rest-audio-text"; nodeList: { audioText: string[] }[] }
  | { event: "refresh-content"; chapterList: ChapterItem[] }
  | { event: "batch-trans-texts"; texts: string[] }
  | { event: "get-progress"; progress: Progress }
  | { event: "chapter-text"; text: string }
  | { event: "nearby-texts"; nearby: NearbyTexts }
  | { event: "search-result"; searchResult: SearchHit[] }
  | { event: "moved-bookmarks"; offsets: Record<string, number> }
  | { event: "click-note"; noteKey: string };

/** Engine methods without arguments that panels call by name. */
type GeneralAction = "prevChapter" | "nextChapter" | "clearSelection" | "record";

/**
 * What a script posts when its engine call has gone well. Without `field` the message is the bare
 * event. `field` may only be used with `ask`, because `post` then reads the variable `result`,
 * which `ask` declares and `call` doesn't.
 */
interface Reply {
  event: ReplyMessage["event"];
  /** The field of the message that holds the method's result. */
  field?: string;
}

export const WebViewUtil = {
  // Goes to the page's global helper and not to `rendition`, the open book that the other methods
  // talk to.
  initBook(view: WebViewRef, url: string, options: BookOpenOptions): void {
    run(view, `Pavrik.BookHelper.initMobileBook(${list([url, options])});`);
  },

  // The text is encoded twice on purpose: `data` is the JSON that a listener parses, and `literal`
  // turns that JSON into a string literal of the script. With one encoding the event would carry
  // an object instead of a string.
  sendOcrResult(view: WebViewRef, text: string, index: number): void {
    const data = JSON.stringify({ event: "ocr-result", text, index });
    run(view, `document.dispatchEvent(new MessageEvent("message", { data: ${literal(data)} }));`);
  },

  // With `marginOnly` the book's key plays no part. Without `notify` no "style-loaded" is posted,
  // so a caller that waits for that message must set it.
  setStyle(view: WebViewRef, notify: boolean, bookKey: string, marginOnly = false): void {
    const css = marginOnly ? getMarginCss(ConfigService) : getReaderCss(ConfigService, bookKey);
    call(view, "setStyle", [css], notify ? { event: "style-loaded" } : undefined);
  },

  // "font-loaded" comes only after the engine has finished. A failure posts just the error here,
  // unlike in `displayFontUrl`.
  displayFontBase64(view: WebViewRef, family: string, data: string, format: string, weight: string): void {
    ask(view, "displayFontBase64", [family, data, format, weight], { event: "font-loaded" });
  },

  /** "font-loaded" is posted even if loading fails, so that the book opens in any case. */
  displayFontUrl(view: WebViewRef, fontName: string, fontUrl: string): void {
    // The same statement is used twice: after the awaited call, and again as the step that `run`
    // adds to its catch block. A failed font therefore posts {error} first and "font-loaded"
    // second.
    const loaded = post({ event: "font-loaded" });
    run(view, `await rendition.displayFontUrl(${list([fontName, fontUrl])}); ${loaded}`, loaded);
  },

  // Uses the same engine method as `displayFontUrl` but announces nothing on success, so it can't
  // be mistaken for the main font being ready. A failure is still posted.
  displaySubFontUrl(view: WebViewRef, fontName: string, fontUrl: string): void {
    ask(view, "displayFontUrl", [fontName, fontUrl]);
  },

  getImageList(view: WebViewRef, chapterDocIndex: number): void {
    ask(view, "getImageList", [chapterDocIndex], { event: "image-list", field: "imageList" });
  },

  scrollToText(view: WebViewRef, text: string): void {
    call(view, "scrollToText", [text]);
  },

  autoScroll(view: WebViewRef, flag: YesNo): void {
    call(view, "autoScroll", [setting("autoScrollRate"), flag]);
  },

  autoScrollPDF(view: WebViewRef, flag: YesNo): void {
    call(view, "autoScrollPDF", [flag]);
  },

  visibleText(view: WebViewRef): void {
    ask(view, "visibleText", [], { event: "visible-text", field: "nodeList" });
  },

  // Written by hand because `post` can put only one result into a message and this one needs
  // three. The list is awaited before the two indexes are asked for; if one of the calls fails,
  // only the error is posted.
  audioText(view: WebViewRef): void {
    run(
      view,
      "const nodeList = await rendition.audioText(); const [startIndex, chapterDocIndex] = " +
        "await Promise.all([rendition.audioStartIndex(), rendition.audioChapterDocIndex()]); " +
        'window.ReactNativeWebView.postMessage(JSON.stringify({ event: "audio-text", nodeList, startIndex, chapterDocIndex }));',
    );
  },

  getRestAudioText(view: WebViewRef, isScannedPdf = false): void {
    // Every page of a scan costs an OCR request, so none is read ahead unless the user has set a number.
    const isUnasked = isScannedPdf && !ConfigService.getReaderConfig("cacheChapterCount");
    // A fraction is cut off, so 2.7 becomes 2. With 0 the engine is still asked, and the reply
    // still comes.
    const count = isUnasked ? 0 : Math.trunc(setting("cacheChapterCount"));
    ask(view, "getRestAudioText", [count], { event: "rest-audio-text", field: "nodeList" });
  },

  goToPosition(view: WebViewRef, location: LocationLike): void {
    // The engine takes the place as a JSON string, so it is stringified here and once more by
    // `list`. `{ text: "a" }` arrives as the string `{"text":"a"}`, not as an object.
    call(view, "goToPosition", [JSON.stringify(location)]);
  },

  /** `places` has the bookmarks' positions by key. */
  findMovedBookmarks(view: WebViewRef, places: Record<string, string>): void {
    ask(view, "findMoved", [places], { event: "moved-bookmarks", field: "offsets" });
  },

  goToXpath(view: WebViewRef, xpath: string): void {
    call(view, "goToXpath", [xpath]);
  },

  renderHighlighters(view: WebViewRef, notes: readonly NoteRecord[]): void {
    // `noteClick` is the source of a function and must go into the script as it is. Passed through
    // `list`, it would become a quoted string and the engine would get no handler, which is why
    // `call` isn't used.
    run(view, `rendition.renderHighlighters(${literal(notes)}, ${noteClick});`);
  },

  addTouchEvent(view: WebViewRef, tapZones: TapZones): void {
    call(view, "addTouchEvent", ["yes", tapZones], { event: "event-loaded" });
  },

  refreshContent(view: WebViewRef): void {
    ask(view, "refreshContent", [], { event: "refresh-content", field: "chapterList" });
  },

  getBatchTransTexts(view: WebViewRef): void {
    ask(view, "getBatchTransTexts", [], { event: "batch-trans-texts", field: "texts" });
  },

  // Both lists go over together, so that a result can be matched with its text. A null inside
  // `results` stays null: `literal` replaces only a value that is itself null, not the items of an
  // array.
  handleBatchTransResult(view: WebViewRef, texts: string[], results: (string | null)[]): void {
    call(view, "handleBatchTransResult", [texts, results]);
  },

  nearbyTexts(view: WebViewRef): void {
    ask(view, "nearbyTexts", [], { event: "nearby-texts", field: "nearby" });
  },

  handleWordDefinitionResult(view: WebViewRef, results: unknown, language: "zh" | "ja" | "en"): void {
    const uiLanguage = ConfigService.getReaderConfig("lang") ?? "";
    call(view, "handleWordDefinitionResult", [results, language, uiLanguage]);
  },

  // The caller picks the event, and nothing ties it to the operation. Whoever waits for the reply
  // must use the same pair.
  generalAction(view: WebViewRef, operation: GeneralAction, event: ReplyMessage["event"]): void {
    call(view, operation, [], { event });
  },

  nextPage(view: WebViewRef): void {
    call(view, "next", ["android"], { event: "next-page" });
  },

  nextChapter(view: WebViewRef): void {
    call(view, "nextChapter", [], { event: "next-chapter" });
  },

  // Answers with "next-page", the same event as `nextPage`, so a receiver can't tell a jump to a
  // chapter from a turned page.
  goToChapterDocIndex(view: WebViewRef, chapterDocIndex: number): void {
    call(view, "goToChapterDocIndex", [chapterDocIndex], { event: "next-page" });
  },

  prevPage(view: WebViewRef): void {
    call(view, "prev", ["android"], { event: "prev-page" });
  },

  /** "left" is the previous page, "right" the next one. */
  slideToPage(view: WebViewRef, direction: "left" | "right"): void {
    call(view, "slideTo", [direction], { event: "slide-to-page" });
  },

  getProgress(view: WebViewRef): void {
    ask(view, "getProgress", [], { event: "get-progress", field: "progress" });
  },

  getChapterText(view: WebViewRef): void {
    ask(view, "chapterText", [], { event: "chapter-text", field: "text" });
  },

  /** Reopens the book in the same web page, with the current settings. */
  render(view: WebViewRef): void {
    // Calls no engine method: the page only posts "script-loaded", and whatever the app does on
    // that message starts the reopening.
    run(view, post({ event: "script-loaded" }));
  },

  goToChapter(view: WebViewRef, index: number, href: string, label: string): void {
    // Nothing is posted on success, yet the call is awaited: only then does a rejected promise
    // reach the catch block in `run` and get reported.
    ask(view, "goToChapter", [index, href, label]);
  },

  addPageAnimation(view: WebViewRef, colour: string): void {
    call(view, "addPageAnimation", [colour]);
  },

  doSearch(view: WebViewRef, query: string): void {
    ask(view, "doSearch", [query], { event: "search-result", field: "searchResult" });
  },

  highlightSearchNode(view: WebViewRef, query: string, style: string): void {
    call(view, "highlightSearchNode", [query, style]);
  },

  highlightAudioNode(view: WebViewRef, sentence: string, style: string): void {
    call(view, "highlightAudioNode", [sentence, style]);
  },

  goToPercentage(view: WebViewRef, fraction: number): void {
    ask(view, "goToPercentage", [fraction]);
  },

  createOneNote(view: WebViewRef, note: NoteRecord): void {
    // Awaited for the sake of its errors; success posts nothing. The click handler is put in raw,
    // as in `renderHighlighters`.
    run(view, `await rendition.createOneNote(${literal(note)}, ${noteClick});`);
  },

  removeOneNote(view: WebViewRef, note: Pick<NoteRecord, "key" | "chapterIndex">): void {
    call(view, "removeOneNote", [note.key, note.chapterIndex]);
  },

  clearSelection(view: WebViewRef): void {
    call(view, "clearSelection", []);
  },

  /** Goes to where read-aloud got to while the app was in the background. */
  goToTtsLocation(view: WebViewRef, location: TtsLocation | undefined, bookKey: string): void {
    const { chapterDocIndex, text } = location ?? {};
    // Leaves before the deletion below, so an unusable call doesn't use up the stored place. The
    // chapter is compared with undefined because 0, the first index, is valid.
    if (!view?.current || chapterDocIndex === undefined || !text) return;
    // Removed before the jump, so the place is used once even if the engine then fails.
    ConfigService.deleteObjectConfig(bookKey, "ttsLocation");
    WebViewUtil.goToChapterDocIndex(view, Number(chapterDocIndex));
    // `goToChapterDocIndex` returns at once and its reply isn't awaited here, so the scroll gets a
    // fixed second for the chapter to appear. If the web view has gone by then, `run` does
    // nothing.
    setTimeout(() => WebViewUtil.scrollToText(view, text), 1_000);
  },
};

/** Calls a method of the open book. The reply is posted without waiting for its result. */
function call<Name extends keyof Rendition>(
  view: WebViewRef,
  name: Name,
  values: Parameters<Rendition[Name]>,
  reply?: Reply,
): void {
  // For example, `nextPage` becomes `rendition.next("android");` followed by the statement that
  // posts "next-page". A method that throws at once skips the reply and posts an error, but a
  // promise that rejects later is not caught, since nothing awaits it.
  run(view, `rendition.${name}(${list(values)}); ${reply ? post(reply) : ""}`);
}

/** Calls a method and waits for it. The reply has its result. */
function ask<Name extends keyof Rendition>(
  view: WebViewRef,
  name: Name,
  values: Parameters<Rendition[Name]>,
  reply?: Reply,
): void {
  // The name `result` is a contract with `post`, which writes it into the message when the reply
  // has a field.
  run(view, `const result = await rendition.${name}(${list(values)}); ${reply ? post(reply) : ""}`);
}

/**
 * Wraps a block so that it can use await and so that its constants stay local; without the
 * function, a second `const result` in the same page would be a syntax error. The closing `true`
 * gives the web view a plain value to evaluate to. Without a web view the command is dropped
 * silently.
 */
function run(view: WebViewRef, block: string, afterFailure = ""): void {
  // Takes the message of an Error and the text of anything else that was thrown, so the field is
  // always a string.
  const failed = `window.ReactNativeWebView.postMessage(JSON.stringify({ error: String(error?.message ?? error) }));`;
  view?.current?.injectJavaScript(
    `(async () => { try { ${block} } catch (error) { ${failed} ${afterFailure} } })(); true;`,
  );
}

/**
 * Returns source text and runs nothing. `{ event: "visible-text", field: "nodeList" }` gives a
 * message object of `{ event: "visible-text", nodeList: result }`. If `result` is undefined, JSON
 * leaves the field out.
 */
function post({ event, field }: Reply): string {
  const result = field ? `, ${field}: result` : "";
  return `window.ReactNativeWebView.postMessage(JSON.stringify({ event: ${literal(event)}${result} }));`;
}

/**
 * Source of a handler that runs in the page. It reads the note's key from the `data-key` attribute
 * of the element that was tapped.
 */
const noteClick =
  "(event) => window.ReactNativeWebView.postMessage(" +
  'JSON.stringify({ event: "click-note", noteKey: event.target.dataset.key }))';

/** JSON is valid JavaScript. undefined and null become "". */
const literal = (value: unknown) => JSON.stringify(value ?? "");
/**
 * Writes arguments as source: `["a", 3, undefined]` becomes `"a", 3, ""`. An omitted argument thus
 * arrives as an empty string, and a default parameter of the engine doesn't apply.
 */
const list = (values: readonly unknown[]) => values.map(literal).join(", ");
