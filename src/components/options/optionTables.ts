// The reader settings that can be changed in the reader: titles and options. `mode` is the key of the setting.
// Which books a row is shown for stands in `styleRows.ts` of the reader.

import type { PageCrop } from "@engine/protocol";
import { pictureColors, pictureName } from "@/kit/config/pictureColors";
import type { NumberKey } from "@/kit/settings/readerSettings";
import type { TextKey } from "@/locales/textKey";
import { backgroundPictures } from "../customise/backgrounds/backgroundPictures";
import {
  type Choice,
  type MenuRow,
  menuRow,
  ownNames,
  plainChoices,
  type SwitchRow,
  switchRow,
} from "../settings/rows";
import type { Range } from "./sliderValue";

/**
 * `Mode` says what the slider changes: by default the key of a numeric setting, for the crop
 * sliders a side of the page.
 */
interface Slider<Mode = NumberKey> extends Range {
  optionTitle: TextKey;
  mode: Mode;
}

/** Nothing is stored: the book's own style applies. */
const asInBook = { label: "Default", value: "" } as const;

/**
 * Shared by the rows for books and for PDFs. Each row has its own key, so the two choices are
 * independent.
 */
const readingModes = [
  { label: "Double page mode", value: "double" },
  { label: "Single page mode", value: "single" },
  { label: "Scroll mode", value: "scroll" },
] as const;

/**
 * `OptionMenu` finds the current choice by its label and uses the value as the entry's key, so
 * neither may occur twice within a row. The "Default" of `asInBook` has an empty value, whereas
 * that of the text orientation is the word "default".
 */
export const OptionMenuList: readonly MenuRow[] = [
  menuRow("bookLayout", "Book layout", [
    asInBook,
    { label: "Recommended layout", value: "pavrik" },
    { label: "赫蹏", value: "heti", isOwnName: true },
    { label: "漢字標準格式", value: "han", isOwnName: true },
    { label: "中文网页重设与排版", value: "typo", isOwnName: true },
    { label: "Tufte CSS", value: "tufte", isOwnName: true },
    { label: "Typebase CSS", value: "typebase", isOwnName: true },
  ]),
  menuRow("readerMode", "Reading mode", readingModes),
  menuRow("pdfReaderMode", "PDF reading mode", readingModes),
  menuRow("animation", "Page turning animation", [
    { label: "Slide", value: "sliding" },
    { label: "Overlay", value: "overlay" },
    { label: "Flip", value: "mimical" },
    { label: "None", value: "none" },
  ]),
  menuRow("lineHeight", "Line height", [asInBook, ...ownNames("1", "1.25", "1.5", "1.75", "2")]),
  menuRow("textAlign", "Text alignment", [
    asInBook,
    { label: "Left", value: "left" },
    { label: "Justify", value: "justify" },
    { label: "Right", value: "right" },
  ]),
  menuRow("textOrientation", "Text orientation", [
    { label: "Default", value: "default" },
    { label: "Horizontal", value: "horizontal" },
    { label: "Vertical", value: "vertical" },
  ]),
  menuRow(
    "convertChinese",
    "Conversion of Traditional and Simplified Chinese",
    plainChoices("Default", "Simplified To Traditional", "Traditional To Simplified"),
  ),
];

/**
 * All three are plain numbers, so the compiler does not notice if they are given in another order.
 */
type Numbers = [minValue: number, maxValue: number, step: number];

/**
 * Turns the short form into a row: `[0, 80, 2]` becomes a range from 0 to 80 in steps of 2. It has
 * no `stepBelowZero`; a row that needs one adds it by spreading the result.
 */
const slider = (optionTitle: TextKey, mode: NumberKey, [minValue, maxValue, step]: Numbers): Slider => ({
  optionTitle,
  mode,
  maxValue,
  minValue,
  step,
});

/**
 * Whole steps make the sliders show their values without decimals. The page margin goes from 0
 * down to -1 but up to 5. The page gap moves by 2 from 0 and so stays even, as `storedValue`
 * requires. A key without an entry in the effects of `sliderEffects.ts`, such as "fontSize", makes
 * the open book set its style again; a new row whose setting needs more than that also needs an
 * entry there.
 */
export const SliderList: readonly Slider[] = [
  slider("Font size", "fontSize", [13, 80, 1]),
  // Below zero, each step makes the lines in a large window much longer.
  { ...slider("Page margin", "mobileMargin", [-10, 80, 5]), stepBelowZero: 1 },
  slider("Page gap", "pageGap", [0, 80, 2]),
  slider("Letter spacing", "letterSpacing", [0, 20, 1]),
  slider("Paragraph spacing", "paraSpacing", [0, 60, 1]),
  slider("Footer margin", "footerMargin", [0, 50, 5]),
  slider("Brightness", "brightness", [0, 100, 5]),
];

/**
 * `SwitchWrapper` stores such settings as "yes" or "no". "revertDirection" also stands in
 * `PDFSwitchList` under the same title: both rows change one setting, so a change of its key or
 * title has to be made in both lists.
 */
export const SwitchList: readonly SwitchRow[] = [
  switchRow("revertDirection", "Right-to-left page turning"),
  switchRow("isIndent", "Text indent"),
  switchRow("isBold", "Text boldness"),
  switchRow("isItalic", "Text italic"),
  switchRow("isUnderline", "Text underline"),
  switchRow("isShadow", "Text shadow"),
  switchRow("isHyphenation", "Enable hyphenation"),
  switchRow("isShowTotalPage", "Show total page number (Experimental)"),
  switchRow("enablePDFSelectionOptimization", "Enable text selection optimization for PDF"),
  switchRow("isOrphanWidow", "Allow orphan and widow lines"),
  switchRow("isBionic", "Fast reading mode (make the first half of the word bold)"),
  switchRow("isParagraphMode", "Enable paragraph mode"),
];

/**
 * One colour in two notations, which have to be changed together: "rgba(44,47,49,1)" is "#2C2F31",
 * as 44 is 2C, 47 is 2F and 49 is 31.
 */
interface Colour {
  /**
   * Links a background to its text colour: both tables below have one entry for each key, in the
   * same order.
   */
  key: "light" | "night" | "yellow" | "green";
  /** The stored form of the colour. It is compared as a string, so do not reformat it. */
  color: string;
  hexColor: string;
}

/**
 * The text colour for each of these stands under the same key in `FontColorConfig`.
 */
export const BackgroundColorConfig: readonly Colour[] = [
  { key: "light", color: "rgba(255,255,255,1)", hexColor: "#FFFFFF" },
  { key: "night", color: "rgba(44,47,49,1)", hexColor: "#2C2F31" },
  { key: "yellow", color: "rgba(233,216,188,1)", hexColor: "#E9D8BC" },
  { key: "green", color: "rgba(197,231,207,1)", hexColor: "#C5E7CF" },
];

/**
 * The key names the background, not the text: "light" is black text for the white page, and
 * "night" is white text for the dark one.
 */
export const FontColorConfig: readonly Colour[] = [
  { key: "light", color: "rgba(0,0,0,1)", hexColor: "#000000" },
  { key: "night", color: "rgba(255,255,255,1)", hexColor: "#FFFFFF" },
  { key: "yellow", color: "rgba(89,68,41,1)", hexColor: "#594429" },
  { key: "green", color: "rgba(54,80,62,1)", hexColor: "#36503E" },
];

/** The built-in background images, with the colours that match them. */
export const BackgroundImageConfig = pictureColors.map(([textColor, backgroundColor], index) => ({
  id: String(index + 1),
  name: pictureName(index),
  textColor,
  backgroundColor,
  uri: backgroundPictures[index],
}));

/**
 * The empty value of the first entry stands for no highlighting. Label and value are both written
 * out because one does not follow from the other, as with "C++" and "cpp" or "WebAssembly" and
 * "wasm".
 */
export const codeHighlightLangList: readonly Choice[] = [
  { label: "Disable", value: "" },
  { label: "JavaScript", value: "javascript", isOwnName: true },
  { label: "TypeScript", value: "typescript", isOwnName: true },
  { label: "Python", value: "python", isOwnName: true },
  { label: "Go", value: "go", isOwnName: true },
  { label: "Java", value: "java", isOwnName: true },
  { label: "C", value: "c", isOwnName: true },
  { label: "C++", value: "cpp", isOwnName: true },
  { label: "C#", value: "csharp", isOwnName: true },
  { label: "Rust", value: "rust", isOwnName: true },
  { label: "Ruby", value: "ruby", isOwnName: true },
  { label: "PHP", value: "php", isOwnName: true },
  { label: "Swift", value: "swift", isOwnName: true },
  { label: "Kotlin", value: "kotlin", isOwnName: true },
  { label: "Bash", value: "bash", isOwnName: true },
  { label: "Shell", value: "shell", isOwnName: true },
  { label: "SQL", value: "sql", isOwnName: true },
  { label: "JSON", value: "json", isOwnName: true },
  { label: "YAML", value: "yaml", isOwnName: true },
  { label: "Markdown", value: "markdown", isOwnName: true },
  { label: "CSS", value: "css", isOwnName: true },
  { label: "SCSS", value: "scss", isOwnName: true },
  { label: "Less", value: "less", isOwnName: true },
  { label: "XML", value: "xml", isOwnName: true },
  { label: "GraphQL", value: "graphql", isOwnName: true },
  { label: "Lua", value: "lua", isOwnName: true },
  { label: "Perl", value: "perl", isOwnName: true },
  { label: "R", value: "r", isOwnName: true },
  { label: "Objective-C", value: "objectivec", isOwnName: true },
  { label: "Makefile", value: "makefile", isOwnName: true },
  { label: "Diff", value: "diff", isOwnName: true },
  { label: "INI", value: "ini", isOwnName: true },
  { label: "VB.NET", value: "vbnet", isOwnName: true },
  { label: "WebAssembly", value: "wasm", isOwnName: true },
];

/**
 * Apart from the page turning direction, these settings are not in `SwitchList`.
 */
export const PDFSwitchList: readonly SwitchRow[] = [
  switchRow("revertDirection", "Right-to-left page turning"),
  switchRow("isPDFHorizontal", "Enable horizontal mode"),
  switchRow("disablePDFAntialiasing", "Disable antialiasing"),
  switchRow("enablePDFRTL", "Enable RTL mode"),
  switchRow("disablePDFAnnotation", "Disable annotation rendering"),
  switchRow("enablePDFPage", "Enable single page mode"),
];

/**
 * A change of this setting makes `afterSlide` replace the reader's screen, because the spacing is
 * taken up only when the screen opens.
 */
export const PDFSliderList: readonly Slider[] = [slider("Page spacing", "pdfPageSpacing", [0, 100, 1])];

/**
 * The steps are uneven, a tenth up to 1.5 and then larger, which is why these are menus and not
 * sliders with a fixed step. The numbers are texts, serving as the labels too.
 */
const thresholds = ownNames("1", "1.1", "1.2", "1.3", "1.4", "1.5", "2", "3", "4", "5");

/** Options for converting a PDF to text: how paragraphs and headings are detected. */
export const PDFConvertOptionList: readonly MenuRow[] = [
  menuRow("paraSpacingValue", "Paragraph spacing threshold", thresholds),
  menuRow("titleSizeValue", "Title size threshold", thresholds),
];

/**
 * Separate from `slider` because `mode` is a side of the page here and not the key of a setting.
 * All four sides share one range, from 0 to 50 in steps of 1.
 */
const crop = (optionTitle: TextKey, mode: keyof PageCrop): Slider<keyof PageCrop> => ({
  optionTitle,
  mode,
  maxValue: 50,
  minValue: 0,
  step: 1,
});

/** Cropping of PDF pages in per cent, stored for each book. */
export const PdfCropSliderList = [
  crop("Crop top", "top"),
  crop("Crop bottom", "bottom"),
  crop("Crop left", "left"),
  crop("Crop right", "right"),
];
