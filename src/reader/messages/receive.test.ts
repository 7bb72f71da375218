/*
 * Sends messages through `receiveMessage` as the web view would, and checks the saved place, the
 * stores and the calls that reach the engine. An `EnginePage` takes the place of the web view and
 * records each request in `asked`, so that tests can compare names, values and order. Stores,
 * settings and database are shared between the tests. The setup before each test clears the
 * reading places, resets the reader store and opens a new session; a test that depends on more
 * sets that itself. Tests of positions follow the order of a real opening: `font-loaded` asks for
 * a place, then `content-loaded` and `page-changed` report one.
 */
import type { BookLocation } from "@engine/protocol";
import { beforeEach, expect, it, onTestFinished, vi } from "vitest";
import { files } from "@/device/storage/files";
import type { Note } from "@/kit/records/records";
import { ConfigService } from "@/kit/settings/configService";
import { DatabaseService } from "@/services/records/databaseService";
import { useBookmarkStore } from "@/stores/bookmarkStore";
import { useManagerStore } from "@/stores/managerStore";
import { useReaderStore } from "@/stores/readerStore";
import { EnginePage } from "../../../test/enginePage";
import { testBook, testBookmark, testNote } from "../../../test/testRecords";
import { reopenReader } from "../session/controls";
import { setUpReader, tearDownReader } from "../session/readerSetup";
import { ReadingSession } from "../session/readingSession";
import { dropWayBack, keptWayBack } from "../session/wayBack";
import { receiveMessage } from "./receive";

let session: ReadingSession;
let page: EnginePage;

/**
 * No component is rendered here, so the view is attached by hand. Each call replaces both the page
 * and the session, which gives a test for another format an empty `asked` list.
 */
function open(format = "EPUB"): void {
  page = new EnginePage();
  session = new ReadingSession(testBook({ key: "7", name: "A book", format }), false);
  session.webView.current = page.view;
}
/**
 * The promise settles after the handlers have finished, so an expectation can follow directly. The
 * fields pass through JSON, which drops those that are undefined, such as a missing `xpath`.
 */
const say = (event: string, fields: object = {}) =>
  receiveMessage(JSON.stringify({ event, ...fields }), session);

/**
 * `count` and `chapterDocIndex` are strings, as the comparison of places expects, and `percentage`
 * is a fraction of 1. Tests override only the fields that matter to them.
 */
const place = (fields: Partial<BookLocation> = {}): BookLocation => ({
  text: "Call me",
  chapterTitle: "Loomings",
  chapterDocIndex: "2",
  chapterHref: "",
  count: "100",
  percentage: "0.123456",
  cfi: "",
  page: "",
  ...fields,
});
const saved = () => ConfigService.getObjectConfig("7", "recordLocation", null);

beforeEach(() => {
  // All sessions here use the book key "7", so a place left by one test would become the starting
  // point of the next.
  ConfigService.setAllObjectConfig({}, "recordLocation");
  useReaderStore.getState().resetBook();
  useManagerStore.setState({ serverUrl: "http://127.0.0.1:3456" });
  open();
});

it("brings a book to its saved place, step by step", async () => {
  await files.write("file:///documents/book/7.epub", "…");
  ConfigService.setObjectConfig("7", place(), "recordLocation");
  await say("script-loaded");
  await say("book-inited", { chapterList: [], direction: "ltr" });
  await say("style-loaded");
  await say("font-loaded");
  // The comparison covers the order as well as the values, so a step that is missing, early or
  // repeated fails. Further arguments of a call are cut off by the mapping.
  expect(page.asked.map(([name, value]) => [name, value])).toEqual([
    ["initMobileBook", "http://127.0.0.1:3456/dav/7.epub"],
    ["setStyle", expect.stringContaining("writing-mode")],
    ["displayFontUrl", ""],
    ["goToPosition", JSON.stringify(place())],
    ["addTouchEvent", "yes"],
  ]);
  expect(session.screen.getState().isLoaded).toBe(true);
});

it("opens at a note once, and from then on at the saved place", async () => {
  useReaderStore.setState({ jumpPosition: { cfi: "note" } });
  await say("font-loaded");
  await say("font-loaded");
  const places = page.asked
    .filter(([name]) => name === "goToPosition")
    .map(([, value]) => JSON.parse(String(value)));
  // The first `font-loaded` uses up the jump position. The second finds no saved place either and
  // falls back to the start position, which is recognised by `isFirst`.
  expect(places).toEqual([{ cfi: "note" }, expect.objectContaining({ isFirst: true })]);
});

it.each([
  ["turns the page", [["page-changed", { count: "950" }]]],
  ["scrolls", [["scroll-text", { count: "950" }]]],
  [
    "reads on in the next chapter",
    [
      ["content-loaded", { chapterDocIndex: "6" }],
      ["page-changed", { chapterDocIndex: "6" }],
    ],
  ],
] as const)("keeps the reading place while a note is looked at, until the reader %s", async (_, moves) => {
  // The listening place is stored apart from the reading place. A mere look at a note must leave
  // it alone, while reading on must remove it.
  const listened = { chapterDocIndex: 3, text: "Ishmael.", timestamp: 1_000 };
  ConfigService.setObjectConfig("7", place(), "recordLocation");
  ConfigService.setObjectConfig("7", listened, "ttsLocation");
  const note = { chapterDocIndex: "5", count: "900" };
  // Pairs the place behind the visible return button, or false if the button is hidden, with the
  // way back that is kept for the book outside the store.
  const ways = () => {
    const { isShowReturnButton, returnPosition } = useReaderStore.getState();
    return [isShowReturnButton && returnPosition, keptWayBack("7")?.returnPosition];
  };
  const heard = () => ConfigService.getObjectConfig("7", "ttsLocation", null);
  useReaderStore.setState({ jumpPosition: note });
  await say("font-loaded");
  await say("content-loaded", { bookLocation: place(note) });
  await say("page-changed", { bookLocation: place(note) });
  // A changed setting opens the book anew, at the same page.
  await say("font-loaded");
  await say("content-loaded", { bookLocation: place(note) });
  await say("page-changed", { bookLocation: place(note) });
  // The jump position is already used up, so the second opening can only reach the note through
  // the place of the visit, not through the saved place.
  expect(page.asked.findLast(([name]) => name === "goToPosition")?.[1]).toBe(JSON.stringify(place(note)));
  expect([saved(), heard(), ...ways()]).toEqual([place(), listened, place(), undefined]);
  // A count of "950" instead of "900", or chapter "6" instead of "5", is a real move with no jump
  // pending. That ends the visit: the new place is saved, and the listening place and the way back
  // are dropped.
  for (const [event, to] of moves) await say(event, { bookLocation: place({ ...note, ...to }) });
  expect([saved(), heard(), ...ways()]).toEqual([place({ ...note, ...moves[0][1] }), null, false, undefined]);
});

it("takes the first look at a book's start for no reading, which would undo another device's place", async () => {
  const address = { type: "config", catergory: "objectConfig", name: "recordLocation", key: "7" } as const;
  const known = ConfigService.getSyncRecord(address);
  // Chapter "0", count "0" and a percentage other than "1" make this the start of an unread book.
  // With nothing saved before, it counts as not moved, so the timestamp 1000 is replaced by the
  // missing old one.
  const start = place({ chapterDocIndex: "0", count: "0", percentage: "0", timestamp: 1_000 });
  await say("font-loaded");
  await say("content-loaded", { bookLocation: start });
  await say("page-changed", { bookLocation: start });
  expect(saved()).toEqual({ ...start, timestamp: undefined });
  expect(ConfigService.getSyncRecord(address)).toEqual(known);

  await say("page-changed", { bookLocation: place({ timestamp: 1_001 }) });
  expect(saved()).toEqual(place({ timestamp: 1_001 }));
  expect(ConfigService.getSyncRecord(address).time).toBeGreaterThan(known.time);
});

it.each([
  ["an unread book", null, place({ chapterDocIndex: "0", count: "0", percentage: "0" })],
  ["a book", place(), place()],
])(
  "keeps the place that a sync has brought while %s was open, until the reader moves on",
  async (_, opened, shown) => {
    const address = { type: "config", catergory: "objectConfig", name: "recordLocation", key: "7" } as const;
    if (opened) ConfigService.setObjectConfig("7", opened, "recordLocation");
    const reader = { route: "/reader" } as const;
    setUpReader("7", reader, () => {});
    // Registered at once, so that the reader is also torn down when an expectation below fails.
    onTestFinished(() => tearDownReader(reader));
    const known = ConfigService.getSyncRecord(address);
    const synced = place({ chapterDocIndex: "9", percentage: "0.8" });
    // The last argument leaves the sync record as it is, so this write looks like one that a sync
    // has brought. It comes after `setUpReader`, because the reader must already know the place at
    // which the book was opened.
    ConfigService.setObjectConfig("7", synced, "recordLocation", false);
    await say("font-loaded");
    await say("content-loaded", { bookLocation: shown });
    await say("page-changed", { bookLocation: shown });
    expect(saved()).toEqual(synced);
    expect(ConfigService.getSyncRecord(address)).toEqual(known);

    const next = place({ count: "950" });
    await say("page-changed", { bookLocation: next });
    // Going back to the first place must be saved too. By then the reader's own place is `next`,
    // so `shown` no longer counts as a mere new layout.
    await say("page-changed", { bookLocation: shown });
    expect(saved()).toEqual(shown);
    expect(ConfigService.getSyncRecord(address).time).toBeGreaterThan(known.time);
  },
);

it("makes a jump of a look at a note when the book gets a new screen there", async () => {
  ConfigService.setObjectConfig("7", place(), "recordLocation");
  useReaderStore.setState({ jumpPosition: { count: "900" } });
  useManagerStore.setState({ currentBook: session.book });
  await say("font-loaded");
  await say("page-changed", { bookLocation: place({ count: "900" }) });
  reopenReader("/reader");
  // The two places change roles: the note's page, "900", becomes the saved place, and the place
  // saved before, "100", becomes the way back.
  expect([saved(), keptWayBack("7")?.returnPosition]).toEqual([place({ count: "900" }), place()]);
  // The way back is kept under the shared book key, so it is removed here before another test can
  // find it.
  dropWayBack("7");
});

it("waits for the part of the page that reads a PDF", async () => {
  open("PDF");
  await files.write("file:///documents/book/7.pdf", "…");
  await say("script-loaded");
  expect(page.asked).toEqual([]);
  await say("pdf-js-ready");
  expect(page.asked.map(([name]) => name)).toEqual(["initMobileBook"]);
});

// The last case has no `event`, so it can't go through `say`, which adds one. While the session is
// still loading, such a message counts as a failure of the engine's own script.
it.each([
  ["whose file is gone", () => say("script-loaded")],
  ["that the engine cannot read", () => say("error", { message: "This book is damaged and can't be read" })],
  ["that no engine is there for", () => receiveMessage('{"error":"脚本加载失败"}', session)],
])("says why a book does not open %s", async (_, happen) => {
  vi.spyOn(console, "error").mockImplementation(() => {});
  // An earlier test writes this book, and the first case needs it gone from both the library and
  // the folder of the local server.
  await files.remove("file:///documents/book/7.epub");
  await files.remove("file:///documents/website/webroot/dav/7.epub");
  await happen();
  expect(session.screen.getState().failure).toMatch(/read|start/);
});

it("gives each opening its own time, and forgives a book that comes late", async () => {
  // The fake clock must be in place before `startPage`, or the time limit would run on the real
  // one.
  vi.useFakeTimers();
  const failure = () => session.screen.getState().failure;
  session.startPage();
  // While reading aloud in the background the position is not saved, but the book counts as open.
  useManagerStore.setState({ appState: "background" });
  useReaderStore.setState({ isAudioPlaying: true });
  await say("content-loaded", { bookLocation: place() });
  useManagerStore.setState({ appState: "active" });
  useReaderStore.setState({ isAudioPlaying: false });
  vi.advanceTimersByTime(59_000);
  // Starts a new time limit after 59 seconds. At 64 seconds in all there is still no failure, so
  // the first limit no longer counts; 61 seconds after this call the second one has run out.
  session.beginOpening();
  vi.advanceTimersByTime(5_000);
  expect(failure()).toBeNull();
  vi.advanceTimersByTime(56_000);
  expect(failure()).toMatch(/too long/);
  await say("content-loaded", { bookLocation: place() });
  expect(failure()).toBeNull();
  vi.useRealTimers();
});

it("saves every place that it hears of", async () => {
  await say("content-loaded", { bookLocation: place() });
  expect(saved()).toEqual(place());
  await say("page-changed", { bookLocation: place({ count: "200", chapterDocIndex: "0" }) });
  expect(saved()).toMatchObject({ count: "200" });
  // 0.123456 × 10,000 is rounded to 1235 and divided by 100, which gives 12.35. Chapter "0" must
  // arrive as the number 0 and not be taken for a missing chapter.
  expect(useReaderStore.getState()).toMatchObject({ percentage: 12.35, currentChapterDocIndex: 0 });
  const progress = { currentPage: 2, totalPage: 9 };
  await say("scroll-text", { bookLocation: place({ count: "300", percentage: "0.5" }), progress });
  expect(saved()).toMatchObject({ count: "300" });
  expect(useReaderStore.getState().percentage).toBe(50);
  expect(session.screen.getState().progress).toEqual(progress);
  await say("page-changed", {});
  expect(saved()).toMatchObject({ count: "300" });
});

it.each([
  ["of running text", { xpath: "/body/DocFragment[3]/body/p[7]/text().0" }],
  ["of a page", { xpath: undefined }],
])("does not date a place %s anew when the book only opens there", async (_, fields) => {
  const entry = () => ConfigService.getAllSyncRecord()["config.objectConfig.recordLocation.7"];
  ConfigService.setAllSyncRecord({});
  const left = { ...place(fields), timestamp: 1_000 };
  ConfigService.setObjectConfig("7", left, "recordLocation", false);
  // Only the timestamp differs, 2000 instead of 1000. The old one must survive and no sync record
  // may appear, or merely opening the book would beat a newer place from another device.
  await say("content-loaded", { bookLocation: { ...left, timestamp: 2_000 } });
  await say("page-changed", { bookLocation: { ...left, timestamp: 2_001 } });
  expect([saved(), entry()]).toEqual([left, undefined]);
  // With an `xpath`, that field alone decides whether the place has moved. Without one it stays
  // undefined here, and the change of `count` from "100" to "200" decides.
  const next = {
    ...place({ count: "200", xpath: fields.xpath && "/body/DocFragment[3]/body/p[8]/text().0" }),
  };
  await say("page-changed", { bookLocation: { ...next, timestamp: 3_000 } });
  expect([saved(), entry()]).toEqual([{ ...next, timestamp: 3_000 }, expect.anything()]);
  // The position is the same, but the percentage rises to "1". Reaching the end counts as
  // progress, so this place gets the new timestamp.
  await say("page-changed", { bookLocation: { ...next, percentage: "1", timestamp: 4_000 } });
  expect(saved()).toMatchObject({ timestamp: 4_000 });
});

it("keeps the way back from a jump until the reader moves on, also when the book is closed meanwhile", async () => {
  const wayBack = () => {
    const { isShowReturnButton, returnPosition } = useReaderStore.getState();
    return [isShowReturnButton, returnPosition, keptWayBack("7")?.returnPosition];
  };
  await say("link-clicked", { redirectChapter: true, bookLocation: place() });
  // This first page change is the jump itself, so it must not use up the way back, although the
  // place differs from the saved one.
  await say("page-changed", { bookLocation: place({ count: "900" }) });
  // A window of another size shows the same place on another page.
  await say("page-changed", { bookLocation: place({ count: "900" }) });
  expect(wayBack()).toEqual([true, place(), place()]);
  await say("page-changed", { bookLocation: place({ count: "950" }) });
  expect(wayBack()).toEqual([false, null, undefined]);
});

// The page holds the positions from 100 up to but not including 200. "100" equals the page's own
// count, "150" lies within the range and "200" belongs to the next page. The number 150 is not a
// string, so it is never compared with the range.
it.each([
  ["its first word", "100", true],
  ["a word in its middle", "150", true],
  ["the next page's first word", "200", false],
  ["a number, as other readers write them", 150, false],
])("lights the marker of a page with a bookmark on %s", async (_, count, isMarked) => {
  const cfi = JSON.stringify({ ...place(), count });
  useBookmarkStore.setState({ bookmarks: [testBookmark({ bookKey: "7", cfi })] });
  await say("page-changed", { bookLocation: place(), pageRange: { start: 100, end: 200 } });
  expect(useReaderStore.getState().isShowBookmark).toBe(isMarked);
});

it("lights the marker where a bookmark of other chapters lies now, and nowhere else", async () => {
  const cfi = JSON.stringify({ ...place(), count: "150", cfi: "" });
  const mark = testBookmark({ bookKey: "7", cfi });
  useBookmarkStore.setState({ bookmarks: [mark] });
  const lights = [];
  // The reported offset replaces the bookmark's own count of 150, which would otherwise light the
  // first page. -1 lies on neither page; 350 misses 100 to 200 and lies within 300 to 400, so only
  // the last of the four is true.
  for (const offset of [-1, 350]) {
    await say("moved-bookmarks", { offsets: { [mark.key]: offset } });
    for (const start of [100, 300]) {
      await say("page-changed", { bookLocation: place(), pageRange: { start, end: start + 100 } });
      lights.push(useReaderStore.getState().isShowBookmark);
    }
  }
  expect(lights).toEqual([false, false, false, true]);
});

it("draws the chapter's notes", async () => {
  // A highlight without a stable position may have moved here from another chapter.
  const places = [
    [1, "{}"],
    [1, '{"cfi":""}'],
    [2, "{}"],
  ] as const;
  const notes = places.map(([chapter, cfi]) => testNote({ bookKey: "7", chapterIndex: chapter, cfi }));
  const foreign = testNote({ bookKey: "8", chapterIndex: 2 });
  for (const note of [...notes, foreign]) await DatabaseService.saveRecord(note, "notes");
  await say("content-loaded", { bookLocation: place() });
  const drawn = page.asked.find(([name]) => name === "renderHighlighters")?.[1] as Note[];
  // Only the first note is left out: it belongs to chapter 1 and its `cfi` isn't an empty string.
  // The second is drawn despite its chapter, the third because it is in chapter 2, and the note of
  // book "8" not at all.
  expect(drawn.map((note) => note.key)).toEqual(notes.slice(1).map((note) => note.key));
});

it("draws the notes of a chapter that read-aloud has come to in the background", async () => {
  await DatabaseService.saveRecord(testNote({ bookKey: "7", chapterIndex: 2 }), "notes");
  useManagerStore.setState({ appState: "background" });
  useReaderStore.setState({ isAudioPlaying: true });
  await say("content-loaded", { bookLocation: place() });
  // The setup before each test doesn't reset the app state, so it is put back here for the tests
  // that follow.
  useManagerStore.setState({ appState: "active" });
  useReaderStore.setState({ isAudioPlaying: false });
  expect(page.asked.map(([name]) => name)).toEqual(["renderHighlighters"]);
});

it("marks a selected text at its own place, without asking", async () => {
  ConfigService.setReaderConfig("selectAction", "highlight");
  // Notes saved by earlier tests would otherwise appear in the list that is compared below.
  await DatabaseService.deleteAllRecords("notes");
  const selection = { range: { from: 1 }, position: {}, bookLocation: place({ count: "160" }) };
  // A text of nothing but white space is not empty, so it gets past the handler's first check. It
  // must still not become a note.
  await say("select-text", { ...selection, selectedText: "\n  \n" });
  await say("select-text", { ...selection, selectedText: "Ishmael.\n" });
  const notes = await DatabaseService.getAllRecords("notes");
  expect(notes).toMatchObject([{ text: "Ishmael.", range: '{"from":1}', color: "background-#FEF3CD" }]);
  expect(JSON.parse(notes[0]?.cfi ?? "")).toMatchObject({ count: "160" });
});

it("lists the hits of a search as they come, and none of the search before", async () => {
  const [first, second, third] = ["a", "b", "c"].map((excerpt) => ({ excerpt, cfi: "{}" }));
  useReaderStore.setState({ searchResult: null, searchTerm: "whale" });
  await say("search-hits", { term: "ship", hits: [third] });
  await say("search-hits", { term: "whale", hits: [first] });
  await say("search-hits", { term: "whale", hits: [second] });
  expect(useReaderStore.getState()).toMatchObject({ searchResult: [first, second], searchTerm: "whale" });
  // The final list replaces the collected hits. If it were appended, the first two would appear
  // twice.
  await say("search-result", { searchResult: [first, second, third] });
  expect(useReaderStore.getState()).toMatchObject({ searchResult: [first, second, third], searchTerm: "" });
});

it("opens a note that is tapped, and takes away one that another device has deleted", async () => {
  const note = testNote({ bookKey: "7", chapterIndex: 2, text: "Ishmael." });
  await DatabaseService.saveRecord(note, "notes");
  await say("click-note", { noteKey: note.key });
  expect(useManagerStore.getState().currentSheet).toBe("addNoteSheet");
  // Closed by hand, so that the last check can tell whether the second tap opens the sheet again.
  useManagerStore.setState({ currentSheet: "" });
  await DatabaseService.deleteRecord(note.key, "notes");
  await say("click-note", { noteKey: note.key });
  expect(useManagerStore.getState().currentSheet).toBe("");
  expect(page.asked.map(([name, key]) => [name, key])).toEqual([["removeOneNote", note.key]]);
});
