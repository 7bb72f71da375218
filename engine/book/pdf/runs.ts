// The text runs of a PDF page and their positions. The file contains no information about lines or paragraphs.

import { type PDFPageProxy, Util } from "pdfjs-dist/legacy/build/pdf.mjs";
import type { TextContent } from "pdfjs-dist/types/src/display/api";
import type { Run } from "./lines";

export interface PageRun extends Run {
  /** The start of the baseline in points from the upper left corner, and its rotation. */
  origin: { x: number; y: number; angle: number };
  /** Vertical text with upright characters. */
  isVertical: boolean;
  family: string;
}

export interface PageRuns {
  /** The runs in the main direction of the text, with the page rotated so that they are horizontal. */
  main: PageRun[];
  /** Runs in other directions, such as stamps in the margin and labels in drawings. */
  others: PageRun[];
}

/** Arabic presentation forms and Kangxi radicals, which files use in place of the normal characters. */
const shapes = /[\u2f00-\u2fd5\ufb1d-\ufdfb\ufe70-\ufefc]/g;

export async function runsOf(page: PDFPageProxy): Promise<PageRuns> {
  const { items, styles } = await textOf(page);
  const { transform } = page.getViewport({ scale: 1 });
  const byTurn = new Map<number, PageRun[]>();
  let last: PageRun | undefined;
  for (const item of items) {
    if (!("str" in item)) continue;
    if (!item.str.trim()) {
      if (last && item.str) last.endsWord = true;
      continue;
    }
    const [a = 1, b = 0, c = 0, d = 1, x = 0, y = 0] = Util.transform(transform, item.transform);
    const style = styles[item.fontName];
    const isVertical = Boolean(style?.vertical);
    const angle = Math.atan2(b, a);
    const flow = angle + (isVertical ? Math.PI / 2 : 0);
    // The recognised text of a crooked scan is slightly rotated.
    const quarters = Math.round(flow / (Math.PI / 2));
    const turn = Math.abs(flow - (quarters * Math.PI) / 2) < 0.1 ? (quarters + 4) % 4 : -1;
    const [cos, sin] = [Math.cos((turn * Math.PI) / 2), Math.sin((turn * Math.PI) / 2)];
    const left = x * cos + y * sin;
    const size = Math.abs(c * Math.sin(angle) - d * Math.cos(angle));
    if (!(size > 0)) continue;
    last = {
      text: item.str.replace(shapes, (letter) => letter.normalize("NFKC")),
      left,
      right: left + Math.abs(isVertical ? item.height : item.width) * page.userUnit,
      base: y * cos - x * sin,
      size,
      isRtl: item.dir === "rtl",
      isTyped: style?.fontFamily === "monospace",
      origin: { x, y, angle },
      isVertical,
      family: style?.fontFamily ?? "sans-serif",
    };
    const group = byTurn.get(turn);
    if (group) group.push(last);
    else byTurn.set(turn, [last]);
  }
  const askew = byTurn.get(-1) ?? [];
  byTurn.delete(-1);
  const [main = [], ...others] = [...byTurn.values()].sort((one, other) => letters(other) - letters(one));
  return { main, others: [...others.flat(), ...askew] };
}

export function letters(runs: Run[]): number {
  return runs.reduce((sum, { text }) => sum + text.length, 0);
}

/** `getTextContent` uses async iteration over streams, which older web views lack. */
async function textOf(page: PDFPageProxy): Promise<Pick<TextContent, "items" | "styles">> {
  const reader: ReadableStreamDefaultReader<TextContent> = page.streamTextContent().getReader();
  const items: TextContent["items"] = [];
  const styles: TextContent["styles"] = {};
  for (let part = await reader.read(); !part.done; part = await reader.read()) {
    items.push(...part.value.items);
    Object.assign(styles, part.value.styles);
  }
  return { items, styles };
}
