// The options with which the reader engine opens a book, from the settings and the book's record.

import type { BookOpenOptions, LocationLike, YesNo } from "@engine/protocol";
import { getPdfPassword, isConverted, isFixedLayoutComic } from "@/kit/library/bookKind";
import type { Book } from "@/kit/records/records";
import { ConfigService } from "@/kit/settings/configService";
import { getTextRules } from "@/kit/settings/getTextRules";
import { setting } from "@/kit/settings/setting";
import { getParserRegex } from "@/services/import/importDetection";
import { getCropFromConfig, hasCropValues } from "../pdf/pdfCrop";
import { isDarkPage } from "../readerColors";
import type { ReadingMode } from "./readingMode";

/**
 * What getOpenOptions takes from its caller; the rest it looks up itself in the settings and the
 * book's record.
 */
interface OpenCircumstances {
  reading: ReadingMode;
  isAuthed: boolean;
  backgroundColor: string;
  bookLocation: LocationLike;
  /** For a scanned PDF that is converted to text; 0 if unknown. */
  pdfPageCount: number;
}

const yesNo = (condition: boolean): YesNo => (condition ? "yes" : "no");

/**
 * Looks the settings up at each call, so a setting changed later reaches the engine through these
 * options only when they are built again. Three keys are spread in conditionally and are absent
 * when there is nothing to send: fullTranslationMode, pdfCrop and pageGap.
 */
export function getOpenOptions(book: Book, now: OpenCircumstances): BookOpenOptions {
  // The page count also picks the OCR engine: 12 gives "external-engine", while 0 gives
  // "system-ocr".
  const { reading, pdfPageCount } = now;
  // The answer "no" is a truthy string, so it is still sent; only undefined drops the key.
  const translation = fullTranslation(book.key, now.isAuthed);
  // Tested with hasCropValues before it is sent, so a book without a usable crop gets no pdfCrop
  // key at all.
  const pdfCrop = getCropFromConfig(book.key);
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
    isDarkMode: yesNo(isDarkPage()),
    password: getPdfPassword(book),
    platform: "android",
    backgroundColor: now.backgroundColor,
    isScannedPDF: yesNo(isScanned(book)),
    isConvertPDF: yesNo(isConverted(book)),
    paraSpacingValue: setting("paraSpacingValue"),
    titleSizeValue: setting("titleSizeValue"),
    ocrEngine: pdfPageCount > 0 ? "external-engine" : "system-ocr",
    pdfPageCount,
    ...(hasCropValues(pdfCrop) && { pdfCrop }),
    ...(pageGap && { pageGap }),
  };
}

/**
 * Matches the lower-case word anywhere in the description. A record without a description counts
 * as not scanned.
 */
const isScanned = (book: Book) => (book.description ?? "").includes("scanned");

/** A scanned PDF that is converted to text by OCR. */
export const isConvertedScan = (book: Book) => book.format === "PDF" && isConverted(book) && isScanned(book);

/**
 * Undefined means that the stored mode is neither "both" nor "target"; the engine then gets no
 * mode instead of an unknown one.
 */
function fullTranslation(bookKey: string, isAuthed: boolean): "no" | "both" | "target" | undefined {
  // Both conditions have to hold: a listed book still gets "no" while isAuthed is false, whatever
  // mode is stored.
  if (!isAuthed || !ConfigService.getAllListConfig("fullTranslationBooks").includes(bookKey)) return "no";
  const mode = setting("fullTranslationMode");
  return mode === "both" || mode === "target" ? mode : undefined;
}
