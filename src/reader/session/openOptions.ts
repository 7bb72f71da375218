// What the reader engine is told when it opens a book: the settings of the moment and what the record says.

import type { BookOpenOptions, LocationLike, PageCrop, YesNo } from "@engine/protocol";
import { getPdfPassword, isFixedLayoutComic } from "@/kit/library/bookKind";
import type { Book } from "@/kit/records/records";
import { ConfigService } from "@/kit/settings/configService";
import { getTextRules } from "@/kit/settings/getTextRules";
import { setting } from "@/kit/settings/setting";
import { getParserRegex } from "@/services/import/importDetection";
import { night } from "../readerColors";
import type { ReadingMode } from "./readingMode";

interface OpenCircumstances {
  reading: ReadingMode;
  isAuthed: boolean;
  /** The app shows in dark colours. */
  isDark: boolean;
  backgroundColor: string;
  bookLocation: LocationLike;
  /** Of a scanned PDF that is read as text; 0 where it is unknown. */
  pdfPageCount: number;
}

const yesNo = (condition: boolean): YesNo => (condition ? "yes" : "no");

export function getOpenOptions(book: Book, now: OpenCircumstances): BookOpenOptions {
  const { reading, pdfPageCount } = now;
  const translation = fullTranslation(book.key, now.isAuthed);
  const pdfCrop = getPdfCrop(book.key);
  const pageGap = ConfigService.getReaderConfig("pageGap");
  return {
    format: book.format,
    isFixedLayout: yesNo(isFixedLayoutComic(book)),
    readerMode: reading.mode,
    charset: book.charset ?? "",
    animation: reading.animation,
    convertChinese: setting("convertChinese"),
    revertDirection: setting("revertDirection"),
    bookLayout: setting("bookLayout"),
    codeHighlight: setting("codeHighlight"),
    ...(translation && { fullTranslationMode: translation }),
    isBionic: setting("isBionic"),
    isShowTotalPage: setting("isShowTotalPage"),
    isParagraphMode: setting("isParagraphMode"),
    isReadingRuler: setting("isReadingRuler"),
    readingRulerLineHeight: Math.trunc(setting("readingRulerLineHeight")),
    readingRulerBackgroundOpacity: setting("readingRulerBackgroundOpacity"),
    isSpeedReading: setting("isSpeedReading"),
    speedReadingSpeed: Math.trunc(setting("speedReadingSpeed")),
    isKeepPDFBackground: setting("isKeepPDFBackground"),
    enablePDFSelectionOptimization: setting("enablePDFSelectionOptimization"),
    textOrientation: setting("textOrientation"),
    parserRegex: getParserRegex(book.format, book.key),
    textRules: getTextRules(book.key),
    isIndent: setting("isIndent"),
    bookLocation: now.bookLocation,
    // A page without a colour of its own has the app's.
    isDarkMode: yesNo(setting("backgroundColor") ? setting("backgroundColor") === night : now.isDark),
    password: getPdfPassword(book),
    platform: "android",
    backgroundColor: now.backgroundColor,
    isScannedPDF: yesNo(isScanned(book)),
    isConvertPDF: yesNo(isConverted(book)),
    paraSpacingValue: setting("paraSpacingValue"),
    titleSizeValue: setting("titleSizeValue"),
    ocrEngine: pdfPageCount > 0 ? "external-engine" : "system-ocr",
    pdfPageCount,
    ...(pdfCrop && { pdfCrop }),
    ...(pageGap && { pageGap }),
  };
}

const isScanned = (book: Book) => (book.description ?? "").includes("scanned");
const isConverted = (book: Book) => ConfigService.getAllListConfig("convertPDFBooks").includes(book.key);

/** Its pages are pictures, and it is read as text all the same. */
export const isConvertedScan = (book: Book) => book.format === "PDF" && isConverted(book) && isScanned(book);

function fullTranslation(bookKey: string, isAuthed: boolean): "no" | "both" | "target" | undefined {
  if (!isAuthed || !ConfigService.getAllListConfig("fullTranslationBooks").includes(bookKey)) return "no";
  const mode = setting("fullTranslationMode");
  return mode === "both" || mode === "target" ? mode : undefined;
}

/** Per cent of each page; nothing where nothing is cut off. */
function getPdfCrop(bookKey: string): PageCrop | undefined {
  const stored = ConfigService.getObjectConfig<Partial<Record<keyof PageCrop, unknown>>>(
    bookKey,
    "pdfCrop",
    {},
  );
  const side = (name: keyof PageCrop) => Number.parseFloat(String(stored[name])) || 0;
  const crop = { top: side("top"), bottom: side("bottom"), left: side("left"), right: side("right") };
  return Object.values(crop).some((value) => value !== 0) ? crop : undefined;
}
