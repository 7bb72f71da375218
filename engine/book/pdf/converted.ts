// A PDF file converted to flowing text. Each page remains a document, so that places and notes are valid in
// both views. A sentence that continues on the next page is completed on the page where it began. A page
// without text is shown as a picture.

import { cachePromise } from "../../cachePromise";
import { BookError, unlessAway } from "../../host";
import { type BookOpenOptions, engineErrorTexts } from "../../protocol";
import type { Book, Section } from "../book";
import { htmlDocument } from "../markup";
import { pageHref } from "../pageList";
import { type Run, usualSize } from "./lines";
import { withoutMargins } from "./margins";
import { pagePicture } from "./painting";
import {
  continuedBy,
  type Paragraph,
  paragraphsOf,
  type Thresholds,
  textOf,
  usualThresholds,
} from "./paragraphs";
import type { PdfFile } from "./pdfFile";
import { paragraphsIn, Recognition } from "./recognition";
import { letters, runsOf } from "./runs";

type Block = { kind: Paragraph["kind"]; text: string };

/** The text of sample pages from the whole file, to find its usual font size and the like. */
export async function samplesOf(file: PdfFile): Promise<Run[][]> {
  const indices = new Set(
    [0.05, 0.2, 0.35, 0.5, 0.65, 0.8, 0.95].map((at) => Math.floor(at * file.pageCount)),
  );
  const read = await Promise.allSettled([...indices].map((index) => readableRuns(file, index)));
  return read.flatMap((page) => (page.status === "fulfilled" ? [page.value] : []));
}

/** Whether hardly any page has more text than a stamped page number. */
export function hasNoText(samples: Run[][]): boolean {
  return samples.length > 0 && samples.filter((runs) => letters(runs) > 4).length <= samples.length / 5;
}

/** Empty if the file has no mapping from glyphs to characters. */
async function readableRuns(file: PdfFile, index: number): Promise<Run[]> {
  const { main } = await file.withPage(index, runsOf);
  const unknown = main.reduce(
    (sum, { text }) => sum + (text.match(/[\p{Cc}\p{Co}\ufffd]/gu)?.length ?? 0),
    0,
  );
  return unknown > 0.3 * letters(main) ? [] : main;
}

export async function convertedPages(file: PdfFile, options: BookOpenOptions) {
  const samples = await samplesOf(file);
  const pages = new PageTexts(file, {
    spacing: Number(options.paraSpacingValue) || usualThresholds.spacing,
    title: Number(options.titleSizeValue) || usualThresholds.title,
    bodySize: usualSize(samples.flat()),
  });
  const isScanned = options.isScannedPDF === "yes";
  const recognition = new Recognition();
  const recognisable = isScanned && options.ocrEngine === "external-engine" ? options.pdfPageCount : 0;

  const sectionAt = (index: number): Section => ({
    href: pageHref(index),
    size: 2000,
    load: async () => {
      const recognised = recognition.texts.get(index);
      const blocks = recognised ? paragraphsIn(recognised).map(asBlock) : await pages.blocks(index);
      return documentOf(blocks, index);
    },
    complete: async () => {
      if ((await pages.paragraphs(index)).length) return;
      if (index < recognisable) await recognition.ask(index);
      else if (isScanned || hasNoText(samples)) throw new BookError(engineErrorTexts.noText);
    },
  });
  const runs = samples.flat();
  return {
    layout: "reflowable",
    direction: letters(runs.filter(({ isRtl }) => isRtl)) > letters(runs) / 2 ? "rtl" : undefined,
    sections: Array.from({ length: file.pageCount }, (_, index) => sectionAt(index)),
    resource: (path) =>
      pagePicture(file, Number.parseInt(path, 10), ({ width }) => 1400 / width).catch(unlessAway(() => null)),
    close: () => {
      recognition.close();
      file.close();
    },
  } satisfies Partial<Book>;
}

const asBlock = (text: string): Block => ({ kind: "p", text });

function documentOf(blocks: Block[], index: number): Document {
  const doc = htmlDocument(blocks.length ? "" : `<img src="${index}.jpg" alt="">`);
  for (const { kind, text } of blocks) {
    const block = doc.body.appendChild(doc.createElement(kind));
    block.textContent = text;
    if (/^\P{L}*[\u0590-\u08ff]/u.test(text)) block.dir = "rtl";
  }
  return doc;
}

/** The text of each page, which also depends on the pages around it. */
class PageTexts {
  readonly #runs = cachedByPage((index) => readableRuns(this.file, index).catch(unlessAway(() => [])));

  constructor(
    private readonly file: PdfFile,
    private readonly thresholds: Required<Thresholds>,
  ) {}

  readonly paragraphs = cachedByPage(async (index): Promise<Paragraph[]> => {
    const isPage = (page: number) => page >= 0 && page < this.file.pageCount;
    const own = isPage(index) ? await this.#runs(index) : [];
    if (!own.length) return [];
    const neighbours = [-2, -1, 1, 2]
      .filter((distance) => isPage(index + distance))
      .map(async (distance) => ({ distance, runs: await this.#runs(index + distance) }));
    const runs = withoutMargins(own, await Promise.all(neighbours), this.thresholds.bodySize);
    return paragraphsOf(runs, this.thresholds);
  });

  async blocks(index: number): Promise<Block[]> {
    const [before = [], own = [], after = []] = await Promise.all(
      [-1, 0, 1].map((step) => this.paragraphs(index + step)),
    );
    const around = [...before, ...own, ...after]
      .flatMap(({ lines }) => lines.map(({ text }) => text))
      .join(" ");
    const [given, taken] = [cutSentence(before, own), cutSentence(own, after)];
    return own
      .map((paragraph, i) => {
        let { lines } = paragraph;
        if (given && i === 0) lines = given.rest;
        if (taken?.open === paragraph) lines = [...lines, ...taken.end];
        return { kind: paragraph.kind, text: textOf({ ...paragraph, lines }, around) };
      })
      .filter(({ text }) => text);
  }
}

/**
 * If a page begins in the middle of a sentence: the paragraph on the previous page, the end of
 * the sentence, and the lines after it.
 */
function cutSentence(before: Paragraph[], [first]: Paragraph[]) {
  const open = first && continuedBy(before, first);
  if (!open) return undefined;
  for (const [i, line] of first.lines.entries()) {
    const found = /[.!?؟][\p{Pe}\p{Pf}"']*\d*(?:\s+(?!\p{Ll})|$)|[。！？]\p{Pe}*/u.exec(line.text);
    if (!found) continue;
    const at = found.index + found[0].length;
    const [head, tail] = [line.text.slice(0, at).trimEnd(), line.text.slice(at)];
    return {
      open,
      end: [...first.lines.slice(0, i), { ...line, text: head }],
      rest: [...(tail ? [{ ...line, text: tail }] : []), ...first.lines.slice(i + 1)],
    };
  }
  return undefined;
}

/** Caches the results for the last few pages. */
function cachedByPage<T>(find: (index: number) => Promise<T>): (index: number) => Promise<T> {
  const known = new Map<number, Promise<T>>();
  return (index) => {
    const answer = known.get(index) ?? find(index);
    known.delete(index);
    cachePromise(known, index, answer);
    for (const oldest of [...known.keys()].slice(0, -12)) known.delete(oldest);
    return answer;
  };
}
