// Joins the lines that text recognition (OCR) has found on a page into paragraphs.

import { detectLocalLanguage } from "./textAnalysis";

export interface OcrBox {
  x: number;
  y: number;
  width: number;
  height: number;
}

export interface OcrResult {
  text?: string;
  lines?: readonly { text: string; boundingBox?: OcrBox }[];
}

/** A vertical gap of more than `gapFactor` line heights starts a new paragraph. */
export function convertOcrResultToPlainText(result: OcrResult, gapFactor = 1.5): string {
  const lines = result.lines ?? [];
  const isWide = detectLocalLanguage(lines.map((line) => line.text).join(" ")) !== "en";
  const margin = commonRightEdge(lines.flatMap((line) => line.boundingBox ?? []));
  let output = "";
  let previous: OcrBox | undefined;
  for (const line of lines) {
    const text = line.text.replace(/\s+/g, " ").trim();
    if (!text) continue;
    const box = line.boundingBox;
    if (!output) {
      output = text;
    } else if (previous && box && !endsParagraph(previous, margin) && isNear(previous, box, gapFactor)) {
      output = join(output, text, isWide);
    } else {
      output += `\n${text}`;
    }
    previous = box;
  }
  return output || result.text || "";
}

function join(output: string, text: string, isWide: boolean): string {
  if (output.endsWith("-")) return output.slice(0, -1) + text;
  return isWide ? output + text : `${output} ${text}`;
}

function isNear(first: OcrBox, second: OcrBox, gapFactor: number): boolean {
  const height = Math.max(first.height, second.height);
  return height === 0 || Math.abs(second.y - first.y) <= gapFactor * height;
}

/** A line that ends well before the right margin is the last one of its paragraph. */
function endsParagraph(box: OcrBox, margin: number): boolean {
  return margin > 0 && box.x + box.width < 0.9 * margin;
}

function commonRightEdge(boxes: readonly OcrBox[]): number {
  const counts = new Map<number, number>();
  for (const box of boxes) {
    const edge = Math.round((box.x + box.width) * 100) / 100;
    counts.set(edge, (counts.get(edge) ?? 0) + 1);
  }
  // On a tie, the first edge wins.
  return [...counts].reduce((best, next) => (next[1] > best[1] ? next : best), [0, 0])[0];
}
