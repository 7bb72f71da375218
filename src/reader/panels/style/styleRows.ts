// The rows of the style panel, and the kinds of books that each applies to.

import type { ComponentType } from "react";
import { OptionMenuList, PDFConvertOptionList, SwitchList } from "@/components/options/optionTables";
import { type MenuRow, type SwitchRow, switchRow } from "@/components/settings/rows";
import { translationTargetPicker } from "@/components/settings/translationTarget";
import { isPaginatedBook, isReadingRawPDF } from "@/kit/library/bookKind";
import type { Book } from "@/kit/records/records";
import { ConfigService } from "@/kit/settings/configService";
import type { NumberKey, SettingKey, SwitchKey } from "@/kit/settings/readerSettings";
import { isOn, setting } from "@/kit/settings/setting";
import { i18n } from "@/locales/i18n";
import type { TextKey } from "@/locales/textKey";
import { toast } from "@/services/toast";
import { PdfCropSection } from "../../pdf/PdfCropSection";
import { isConvertedScan } from "../../session/openOptions";
import { codePicker, fontPicker, type PickerRow, parserPicker } from "./pickers";
import { rowOf, type SliderRowProps, sliderOf } from "./SliderRow";

/**
 * Declares which rows the style panel offers and for which books. Builders such as `menu`,
 * `slider` and `toggle` run once at load and turn a setting's key, mostly with the shared option
 * tables, into a row with a `shownFor` predicate. The predicates and the `row` and `picker`
 * functions take the book later, so they see the settings as they are at that moment. A switch can
 * also carry a `before` hook, used here to keep settings apart that exclude each other and to
 * store a choice per book.
 */
type Books = (book: Book) => boolean;

/**
 * `kind` decides which other fields exist. Menus and sliders are fixed data, while `switch` and
 * `picker` hold functions, because their content can depend on the book or on the settings at the
 * time of the call.
 */
export type StyleControl =
  | { kind: "menu"; menu: MenuRow }
  | { kind: "slider"; slider: SliderRowProps }
  // `before` runs before the change is stored; returning false cancels it.
  | { kind: "switch"; row: (book: Book) => SwitchRow; before?: (isWanted: boolean, book: Book) => unknown }
  | { kind: "picker"; picker: (book: Book) => PickerRow }
  | { kind: "link"; title: TextKey; path: string }
  | { kind: "section"; Section: ComponentType<{ bookKey: string }> };

/**
 * `key` is a plain string and not a `SettingKey`, since some rows edit no setting: a link uses its
 * path and the crop section a name of its own.
 */
export type StyleRow = StyleControl & { key: string; shownFor: Books };

const all: Books = () => true;
const paginated: Books = isPaginatedBook;
/**
 * The exact opposite of `paginated`, so a book is one or the other and never both.
 */
const flowing: Books = (book) => !isPaginatedBook(book);
const rawPdf: Books = isReadingRawPDF;
/**
 * Leaves out just the paginated books that are not read as raw PDFs.
 */
const flowingOrRawPdf: Books = (book) => flowing(book) || rawPdf(book);
const txt: Books = (book) => book.format.toUpperCase() === "TXT";
/**
 * A PDF can also count as flowing, when `isPaginatedBook` is false for it. Those that came from a
 * converted scan are left out here.
 */
const unscanned: Books = (book) => book.format === "PDF" && flowing(book) && !isConvertedScan(book);
/**
 * The two sorts of book keep their reading mode in separate settings. With `pdfReaderMode` at
 * "scroll" and `readerMode` at another value, a paginated book is scrolled and a flowing one is
 * not.
 */
const isScrolled: Books = (book) => setting(paginated(book) ? "pdfReaderMode" : "readerMode") === "scroll";
const scrolledPdf: Books = (book) => rawPdf(book) && isScrolled(book);
/** With `isAutoDoublePage`, the pages are also turned in a wide window. */
const turned: Books = (book) => !isScrolled(book) || isOn("isAutoDoublePage");
/** There are gaps between pages of text that are turned, and between fixed pages that are scrolled. */
const withGaps: Books = (book) => (paginated(book) ? isScrolled(book) : turned(book));
/**
 * The switch is read at each call of the predicate and not when the row is built, so the answer
 * follows the switch.
 */
const flowingWith =
  (key: SwitchKey): Books =>
  (book) =>
    flowing(book) && isOn(key);

/**
 * Searches both tables as one list, so the rows for PDF conversion are declared like any other
 * menu.
 */
function menu(shownFor: Books, key: SettingKey): StyleRow {
  return { kind: "menu", key, shownFor, menu: rowOf([...OptionMenuList, ...PDFConvertOptionList], key) };
}

/**
 * Without `own`, title and range come from `sliderOf`. With it they are given by the caller, and
 * `mode` is still set from `key`, so a row cannot be filed under one setting and edit another.
 */
function slider(shownFor: Books, key: NumberKey, own?: Omit<SliderRowProps, "mode">): StyleRow {
  return { kind: "slider", key, shownFor, slider: own ? { ...own, mode: key } : sliderOf(key) };
}

/** For settings that a book's own style sheet has a value for. */
const bookSlider = (shownFor: Books, key: NumberKey) =>
  slider(shownFor, key, { ...sliderOf(key), isInBook: true });

/**
 * The default title is looked up only if `title` is undefined. `readingAid` relies on that when it
 * hands on a title that it was not given.
 */
function toggle(shownFor: Books, key: SwitchKey, title = rowOf(SwitchList, key).optionTitle) {
  // `value` stands after the spread, so it wins over a value from `switchRow` and is read afresh
  // on each call.
  const row = () => ({ ...switchRow(key, title), value: isOn(key) });
  return { kind: "switch", key, shownFor, row } satisfies StyleRow;
}

/**
 * Also supplies the type of the keys that `readingAid` accepts. A name added here takes part in
 * the mutual exclusion at once.
 */
const readingAids = ["isParagraphMode", "isReadingRuler", "isSpeedReading"] as const;

/** Switching one on switches the others off. */
function readingAid(key: (typeof readingAids)[number], title?: TextKey): StyleRow {
  // Returns undefined and not false, so the change itself goes ahead. Switching on
  // "isReadingRuler" first writes "no" to "isParagraphMode" and "isSpeedReading"; switching it off
  // leaves both alone.
  const before = (isWanted: boolean) => {
    if (!isWanted) return;
    for (const other of readingAids) if (other !== key) ConfigService.setReaderConfig(other, "no");
  };
  return { ...toggle(flowing, key, title), before };
}

function picker(shownFor: Books, key: string, make: (book: Book) => PickerRow): StyleRow {
  return { kind: "picker", key, shownFor, picker: make };
}

/**
 * A link has no setting to be named after, so its path doubles as the key.
 */
function link(shownFor: Books, title: TextKey, path: string): StyleRow {
  return { kind: "link", key: path, shownFor, title, path };
}

/**
 * The list's name is a storage key and has to be spelled the same here and in `ownStyle`.
 */
export const hasOwnStyle = (book: Book) =>
  ConfigService.getAllListConfig("seperateStyleBooks").includes(book.key);

/**
 * The state of this switch is whether the book is in a list, not a yes or no that holds for all
 * books.
 */
const ownStyle: StyleRow = {
  kind: "switch",
  key: "isSeperateStyle",
  shownFor: flowing,
  row: (book) => ({
    ...switchRow("isSeperateStyle", "Enable seperate style for this book"),
    value: hasOwnStyle(book),
  }),
  // Adds or removes the book in the list that `hasOwnStyle` reads. Nothing is returned, so the
  // change is not cancelled.
  before(isWanted, book) {
    if (isWanted) ConfigService.setListConfig(book.key, "seperateStyleBooks");
    else ConfigService.deleteListConfig(book.key, "seperateStyleBooks");
  },
};

const boldBeginnings: StyleRow = {
  ...toggle(flowing, "isBionic"),
  // Replaces no hook, as `toggle` sets none. Only switching on for a book in "wordDefinitionBooks"
  // is refused, with a message; switching off passes in every case.
  before(isWanted, book) {
    if (!isWanted || !ConfigService.getAllListConfig("wordDefinitionBooks").includes(book.key)) return true;
    toast.plain(i18n.t("Word definitions and fast reading mode cannot be enabled at the same time"));
    return false;
  },
};

/** The rows above "More settings". */
export const firstRows: readonly StyleRow[] = [
  picker(flowing, "fontFamily", () => fontPicker("fontFamily")),
  menu(flowing, "readerMode"),
  menu(paginated, "pdfReaderMode"),
  menu(turned, "animation"),
  bookSlider(flowing, "fontSize"),
  menu(flowing, "lineHeight"),
  slider(all, "mobileMargin"),
  toggle(flowing, "isIndent"),
];

/**
 * A group can end up without rows: all those of "Text" need a flowing book, so none applies to a
 * paginated one. Sliders that depend on a switch stand directly after it.
 */
export const styleGroups: readonly { title: TextKey; rows: readonly StyleRow[] }[] = [
  {
    title: "Text",
    rows: [
      link(flowing, "Font management", "/font-list"),
      picker(flowing, "subFontFamily", () => fontPicker("subFontFamily")),
      bookSlider(flowing, "letterSpacing"),
      menu(flowing, "convertChinese"),
      picker(flowing, "codeHighlight", codePicker),
      toggle(flowing, "isBold"),
      toggle(flowing, "isItalic"),
      toggle(flowing, "isUnderline"),
      toggle(flowing, "isShadow"),
      boldBeginnings,
    ],
  },
  {
    title: "Layout",
    rows: [
      menu(flowing, "bookLayout"),
      menu(flowing, "textAlign"),
      menu(flowing, "textOrientation"),
      slider(withGaps, "pageGap"),
      bookSlider(flowing, "paraSpacing"),
      slider(all, "footerMargin"),
      toggle(flowing, "isHyphenation"),
      toggle(flowing, "isOrphanWidow"),
    ],
  },
  {
    title: "Edit",
    rows: [
      picker(txt, "txtParser", parserPicker),
      link(txt, "TXT parser management", "/txt-parser"),
      link(flowing, "Text rules management", "/text-rules"),
      menu(unscanned, "paraSpacingValue"),
      menu(unscanned, "titleSizeValue"),
      toggle(flowingOrRawPdf, "enablePDFSelectionOptimization"),
    ],
  },
  {
    title: "More",
    rows: [
      ownStyle,
      link(flowing, "Set word definition level", "/word-level"),
      picker(all, "fullTranslationTarget", translationTargetPicker),
      toggle(flowingOrRawPdf, "revertDirection"),
      toggle(flowing, "isShowTotalPage"),
      readingAid("isParagraphMode"),
      toggle(rawPdf, "isKeepPDFBackground", "Keep the original background in PDFs"),
      { kind: "section", key: "pdfCrop", shownFor: scrolledPdf, Section: PdfCropSection },
      readingAid("isReadingRuler", "Enable reading ruler"),
      slider(flowingWith("isReadingRuler"), "readingRulerLineHeight", {
        title: "Reading ruler height",
        minValue: 0,
        maxValue: 20,
        step: 1,
      }),
      slider(flowingWith("isReadingRuler"), "readingRulerBackgroundOpacity", {
        title: "Reading ruler background opacity",
        minValue: 0,
        maxValue: 1,
        step: 0.1,
      }),
      readingAid("isSpeedReading", "Enable speed reading"),
      slider(flowingWith("isSpeedReading"), "speedReadingSpeed", {
        title: "Speed reading speed (WPM)",
        minValue: 100,
        maxValue: 900,
        step: 50,
      }),
    ],
  },
];
