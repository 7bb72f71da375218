// The rows of the style panel: for which kinds of book each stands, and how a change reaches the open book. Sliders and
// switches carry out their changes themselves (`sliderEffects.ts`, `switchEffects.ts`).

import type { ComponentType } from "react";
import { OptionMenuList, PDFConvertOptionList, SwitchList } from "@/components/options/optionTables";
import { type MenuRow, type SwitchRow, switchRow } from "@/components/settings/rows";
import { translationTargetPicker } from "@/components/settings/translationTarget";
import { isPaginatedBook, isReadingRawPDF } from "@/kit/library/bookKind";
import type { Book } from "@/kit/records/records";
import { ConfigService } from "@/kit/settings/configService";
import type { NumberKey, SettingKey, SwitchKey } from "@/kit/settings/readerSettings";
import { isOn, setting } from "@/kit/settings/setting";
import { openReader } from "@/services/library/openReader";
import { useReaderStore } from "@/stores/readerStore";
import { PdfCropSection } from "../../pdf/PdfCropSection";
import { reopenReader } from "../../session/menu";
import { isConvertedScan } from "../../session/openOptions";
import { codePicker, fontPicker, type PickerRow, parserPicker } from "./pickers";
import { rowOf, type SliderRowProps, sliderOf } from "./SliderRow";

type Books = (book: Book) => boolean;

export type StyleControl =
  | { kind: "menu"; menu: MenuRow; apply: () => void }
  | { kind: "slider"; slider: SliderRowProps }
  | { kind: "switch"; row: (book: Book) => SwitchRow; before?: (isWanted: boolean, book: Book) => void }
  | { kind: "picker"; picker: (book: Book) => PickerRow }
  | { kind: "link"; title: string; path: string }
  | { kind: "section"; Section: ComponentType<{ bookKey: string }> };

export type StyleRow = StyleControl & { key: string; shownFor: Books };

const all: Books = () => true;
const paginated: Books = isPaginatedBook;
const flowing: Books = (book) => !isPaginatedBook(book);
const rawPdf: Books = isReadingRawPDF;
const flowingOrRawPdf: Books = (book) => flowing(book) || rawPdf(book);
const txt: Books = (book) => book.format.toUpperCase() === "TXT";
const unscanned: Books = (book) => book.format === "PDF" && flowing(book) && !isConvertedScan(book);
const scrolledPdf: Books = (book) => rawPdf(book) && setting("pdfReaderMode") === "scroll";
const flowingWith =
  (mode: SwitchKey): Books =>
  (book) =>
    flowing(book) && isOn(mode);

const reinit = () => openReader()?.engine?.render();
const restyle = () => openReader()?.engine?.setStyle();
const reload = () => reopenReader();

function menu(shownFor: Books, key: SettingKey, apply: () => void): StyleRow {
  return {
    kind: "menu",
    key,
    shownFor,
    menu: rowOf([...OptionMenuList, ...PDFConvertOptionList], key),
    apply,
  };
}

function slider(shownFor: Books, key: NumberKey, own?: Omit<SliderRowProps, "mode">): StyleRow {
  return { kind: "slider", key, shownFor, slider: own ? { ...own, mode: key } : sliderOf(key) };
}

/** For what books set by themselves. */
const bookSlider = (shownFor: Books, key: NumberKey) =>
  slider(shownFor, key, { ...sliderOf(key), isInBook: true });

function toggle(shownFor: Books, key: SwitchKey, title = rowOf(SwitchList, key).optionTitle) {
  const row = () => readingSwitch(key, title, isOn(key));
  return { kind: "switch", key, shownFor, row } satisfies StyleRow;
}

function readingSwitch(key: SwitchKey, title: string, isSet: boolean): SwitchRow {
  return { ...switchRow(key, title), defaultValue: isSet ? "yes" : "no", isReading: true };
}

const readingAids = ["isParagraphMode", "isReadingRuler", "isSpeedReading"] as const;

/** One of them at a time. */
function readingAid(key: (typeof readingAids)[number], title?: string): StyleRow {
  const before = (isWanted: boolean) => {
    if (!isWanted) return;
    for (const other of readingAids) if (other !== key) ConfigService.setReaderConfig(other, "no");
  };
  return { ...toggle(flowing, key, title), before };
}

function picker(shownFor: Books, key: string, make: (book: Book) => PickerRow): StyleRow {
  return { kind: "picker", key, shownFor, picker: make };
}

function link(shownFor: Books, title: string, path: string): StyleRow {
  return { kind: "link", key: path, shownFor, title, path };
}

export const hasOwnStyle = (book: Book) =>
  ConfigService.getAllListConfig("seperateStyleBooks").includes(book.key);

const ownStyle: StyleRow = {
  kind: "switch",
  key: "isSeperateStyle",
  shownFor: flowing,
  row: (book) => readingSwitch("isSeperateStyle", "Enable seperate style for this book", hasOwnStyle(book)),
  before(isWanted, book) {
    if (isWanted) ConfigService.setListConfig(book.key, "seperateStyleBooks");
    else ConfigService.deleteListConfig(book.key, "seperateStyleBooks");
    useReaderStore.getState().fetchFontFamily();
    useReaderStore.getState().fetchSubFontFamily();
  },
};

/** They stand above "More settings". */
export const firstRows: readonly StyleRow[] = [
  picker(flowing, "fontFamily", () => fontPicker("fontFamily")),
  menu(flowing, "readerMode", reinit),
  menu(paginated, "pdfReaderMode", reinit),
  menu(all, "animation", reinit),
  bookSlider(flowing, "fontSize"),
  menu(flowing, "lineHeight", restyle),
  slider(all, "mobileMargin"),
  toggle(flowing, "isIndent"),
];

export const styleGroups: readonly { title: string; rows: readonly StyleRow[] }[] = [
  {
    title: "Text",
    rows: [
      link(flowing, "Font management", "/font-list"),
      picker(flowing, "subFontFamily", () => fontPicker("subFontFamily")),
      bookSlider(flowing, "letterSpacing"),
      menu(flowing, "convertChinese", reinit),
      picker(flowing, "codeHighlight", codePicker),
      toggle(flowing, "isBold"),
      toggle(flowing, "isItalic"),
      toggle(flowing, "isUnderline"),
      toggle(flowing, "isShadow"),
      toggle(flowing, "isBionic"),
    ],
  },
  {
    title: "Layout",
    rows: [
      menu(flowing, "bookLayout", reinit),
      menu(flowing, "textAlign", restyle),
      menu(flowing, "textOrientation", reinit),
      slider(all, "pageGap"),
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
      menu(unscanned, "paraSpacingValue", reload),
      menu(unscanned, "titleSizeValue", reload),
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
