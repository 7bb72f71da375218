/*
 * Checks the logic behind the reader's panels without rendering them: the marked contents entry,
 * the labels of stored settings, the grouping of bookmarks, the contrast of page colors, the
 * reading mode items and the jumps. Settings and stores are module state that outlives a test, so
 * a hook resets part of it before each one and the tests set the rest. Effects are then read back
 * from the same stores, from collected messages or from a page that records what it was asked.
 */
import { beforeEach, expect, it } from "vitest";
import { OptionMenuList } from "@/components/options/optionTables";
import { shownLabel, withStoredChoice } from "@/components/settings/shownLabel";
import type { Book } from "@/kit/records/records";
import { ConfigService } from "@/kit/settings/configService";
import { setToastDisplay } from "@/services/toast";
import { useManagerStore } from "@/stores/managerStore";
import { useReaderStore } from "@/stores/readerStore";
import { EnginePage } from "../../../test/enginePage";
import { testBook, testBookmark } from "../../../test/testRecords";
import { pageChapter, recordPage } from "../paged/pagePlace";
import { black, night, white } from "../readerColors";
import { goToPercentage, jumpToLocation } from "../session/jump";
import { readingModeItems } from "./bars/readingModeMenu";
import { findCurrent, flattenChapters } from "./contents/chapters";
import { groupBookmarksByChapter } from "./marks/byChapter";
import { withContrast } from "./theme/pageColors";

const book = testBook({ key: "7", format: "PDF" });
// Other state, such as the sign-in flag or the list for word definitions, carries over from test
// to test. A test that depends on it has to set it.
beforeEach(() => {
  ConfigService.setAllObjectConfig({}, "readerConfig");
  ConfigService.setAllListConfig([], "fullTranslationBooks");
  useManagerStore.setState({ currentBook: book, currentSheet: "" });
});

// "One" occurs at 1 and at 4, and only title and position together pick the right one. Without a
// title, 2 finds the entry with that very index, 3 falls back to the last entry begun before it,
// and 0, where none has begun, takes the first row.
it.each([
  ["One", 4, "One 4"],
  ["Two", 2, "Two 2"],
  ["", 2, "Two 2"],
  ["", 3, "Two 2"],
  ["", 0, "First part 1"],
])("marks in the contents for %j in document %i the entry %s", (title, index, marked) => {
  const entry = (label: string, at: number) => ({ label, index: at, href: "", subitems: [] });
  const rows = flattenChapters([
    { ...entry("First part", 1), subitems: [entry("One", 1), entry("Two", 2)] },
    { ...entry("Second part", 4), subitems: [entry("One", 4)] },
  ]);
  const found = findCurrent(rows, { title, index });
  expect(`${found?.label} ${found?.index}`).toBe(marked);
});

// An empty value and one that the table does not know are both shown as "Default".
it.each([
  ["lineHeight", "1.3", "1.3"],
  ["lineHeight", "", "Default"],
  ["textAlign", "justify", "Justify"],
  ["bookLayout", "unknown", "Default"],
] as const)("shows for %s, stored as %j, what holds: %s", (mode, stored, shown) => {
  ConfigService.setReaderConfig(mode, stored);
  const rows = OptionMenuList.filter((row) => row.mode === mode);
  // Comparing with a list of one label also demands that exactly one row of the table has this
  // mode.
  expect(rows.map(withStoredChoice).map(shownLabel)).toEqual([shown]);
});

it("puts bookmarks under their chapters in the order of the book", () => {
  // A null index gives a `cfi` that is broken JSON. No number can be read from it, so the entry
  // counts as chapter 0.
  const mark = (label: string, chapter: string, index: number | null, share: string) =>
    testBookmark({
      bookKey: "7",
      cfi: index === null ? "{" : JSON.stringify({ chapterDocIndex: `${index}` }),
      label,
      percentage: share,
      chapter,
    });
  // The chapters must be compared as numbers, since "10" sorts before "2" as text. "older" and
  // "newer" share one place, and the one that comes later in the input has to lead.
  const groups = groupBookmarksByChapter([
    mark("late", "Ten", 10, "0.9"),
    mark("older", "Two", 2, "0.2"),
    mark("newer", "Two", 2, "0.2"),
    mark("early", "Two", 2, "0.1"),
    mark("damaged", "Lost", null, ""),
  ]);
  expect(groups.map(({ group, entries }) => `${group}: ${entries.map(({ label }) => label)}`)).toEqual([
    "Lost: damaged",
    "Two: early,newer,older",
    "Ten: late",
  ]);
});

// The columns are the present text color and background, which of them is set, its new value, and
// the pair expected afterwards. The chosen color is kept in each row, and only the other may give
// way: white text on "#E9D8BC" turns the background to night, while "#594429" leaves it.
it.each([
  ["", "", "textColor", white, white, night],
  [black, "#E9D8BC", "textColor", white, white, night],
  [black, "#E9D8BC", "textColor", "#594429", "#594429", "#E9D8BC"],
  [black, white, "textColor", "#999999", "#999999", white],
  [white, night, "textColor", black, black, white],
  [black, white, "backgroundColor", night, white, night],
  [white, night, "backgroundColor", white, black, white],
  [black, white, "backgroundColor", "#14281E", white, "#14281E"],
  ["#C8DCC8", "#14281E", "backgroundColor", "#F0E6FA", black, "#F0E6FA"],
  [white, night, "backgroundColor", "", white, ""],
] as const)(
  "from %j on %j, the %s %s gives %s on %s",
  (textColor, backgroundColor, mode, color, ...after) => {
    expect(withContrast({ textColor, backgroundColor }, mode, color)).toEqual({
      textColor: after[0],
      backgroundColor: after[1],
    });
  },
);

it.each(["Convert PDF to Text", "Bilingual translation", "Full-text translation", "Word definitions"])(
  "switches on %j only with leave to send the book's text, and off without",
  (title) => {
    // Built anew on each call, so that the tick read after a press does not come from the item
    // that was pressed.
    const item = () =>
      readingModeItems({ book, route: "/reader", isAutoReading: false }).find((each) => each.title === title);
    const pressWith = (isDisableAI: string) => {
      ConfigService.setReaderConfig("isDisableAI", isDisableAI);
      item()?.press();
      return [item()?.isTicked, useManagerStore.getState().currentSheet];
    };
    // The order counts. The first press is refused and opens the sheet, the second switches the
    // mode on, and the third needs it on to show that switching off works without leave and opens
    // no sheet.
    expect(pressWith("yes")).toEqual([false, "allowThirdSheet"]);
    expect(pressWith("no")).toEqual([true, ""]);
    expect(pressWith("yes")).toEqual([false, ""]);
  },
);

it.each([
  ["Bilingual translation", false, ["Please sign in to use this feature"]],
  ["Word definitions", false, ["Please sign in to use this feature"]],
  ["Word definitions", true, []],
])("says once what %j lacks where signed in is %j", (title, isAuthed, expected) => {
  const said: string[] = [];
  setToastDisplay({ show: ({ text }) => said.push(text), hide: () => {} });
  // What waited for the display is of earlier tests.
  said.length = 0;
  // With leave given, the missing sign-in is the only thing left to complain about.
  ConfigService.setReaderConfig("isDisableAI", "no");
  ConfigService.setAllListConfig([], "wordDefinitionBooks");
  useManagerStore.setState({ isAuthed });
  const press = () =>
    readingModeItems({ book, route: "/reader", isAutoReading: false })
      .find((each) => each.title === title)
      ?.press();
  // The second press must not repeat the message, and for a signed-in user both must stay silent.
  press();
  press();
  expect(said).toEqual(expected);
});

it("ends the translation of one book, and not that of the others", () => {
  ConfigService.setReaderConfig("isDisableAI", "no");
  const item = (of: Book) =>
    readingModeItems({ book: of, route: "/reader", isAutoReading: false }).find(
      ({ title }) => title === "Bilingual translation",
    );
  const other = { ...book, key: "8" };
  // On for the first book, on for the other, then off for the first. A state shared by both books
  // would leave them with the same tick.
  for (const each of [book, other, book]) item(each)?.press();
  expect([item(book)?.isTicked, item(other)?.isTicked]).toEqual([false, true]);
});

it("forgets where listening had come when the reader jumps", () => {
  const page = new EnginePage();
  useReaderStore.setState({ webviewRef: { current: page.view } });
  // Stored under the key of the current book, which the hook has set to "7".
  ConfigService.setObjectConfig("7", { chapterDocIndex: 9, text: "Later" }, "ttsLocation");
  jumpToLocation({ chapterDocIndex: "1" });
  expect(page.asked).toEqual([["goToPosition", '{"chapterDocIndex":"1"}']]);
  expect(ConfigService.getObjectConfig("7", "ttsLocation", null)).toBeNull();
});

// Of 200 pages, 60 per cent is page 120. Pages count from 0, so 100 per cent has to stop at 199.
it.each([
  [0, 0],
  [60, 120],
  [100, 199],
])("slides to %i per cent of a book whose contents have few entries", (value, page) => {
  // The two contents entries must not limit where the slider can go. Without a web view, the
  // result is read from the store.
  useReaderStore.setState({ webviewRef: null, currentChapterList: [pageChapter(0), pageChapter(3)] });
  recordPage("7", 10, 200, undefined);
  goToPercentage(value);
  expect(useReaderStore.getState().currentChapterDocIndex).toBe(page);
});
