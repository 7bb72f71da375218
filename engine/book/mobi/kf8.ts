// The newer text format of MOBI files (KF8): the documents of an EPUB, each stored as
// a skeleton and fragments to insert.

import type { Section } from "../book";
import { parseMarkup } from "../markup";
import { join, type MobiBody, type MobiFile, magicOf, viewOf } from "./mobiFile";
import { readContents, readIndex } from "./mobiIndex";

interface Part {
  /** Offset in the text of the whole book. */
  start: number;
  bytes: Uint8Array;
}

export function readKf8(file: MobiFile): MobiBody {
  const flows = readFlows(file);
  const text = flows[0] ?? file.text;
  const fragments = readIndex(file, file.number(248)).entries.map(({ name, values }) => ({
    at: Number(name),
    length: values.get(6)?.[1] ?? 0,
  }));
  const parts = readParts(file, text, fragments);

  /** Links refer to a fragment and an offset in it. */
  const positionOf = (fragment = 0, offset = 0) =>
    fragment || offset ? (fragments[fragment]?.at ?? 0) + offset : 0;
  const hrefAt = (position: number): string => {
    const index = parts.findLastIndex(({ start }) => start <= position);
    const part = parts[index];
    const name = part ? nameAt(part.bytes, position - part.start) : "";
    return `${Math.max(0, index)}${name && `#${encodeURIComponent(name)}`}`;
  };
  const localAddresses = (markup: string) =>
    markup.replace(
      /kindle:(flow|embed|pos:fid):(\w+)(?::off:(\w+))?(?:\?mime=[\w/+.-]+)?/g,
      (_, kind: string, number: string, offset = "0") => {
        const index = Number.parseInt(number, 32);
        if (kind === "pos:fid") return `/${hrefAt(positionOf(index, Number.parseInt(offset, 32)))}`;
        return kind === "flow" ? `/flow/${index}` : `/picture/${index}`;
      },
    );
  const flow = (index: number) => localAddresses(file.decode(flows[index] ?? new Uint8Array()));

  const load = async ({ bytes }: Part): Promise<Document> => {
    const doc = parseMarkup(localAddresses(file.decode(bytes)), "application/xhtml+xml");
    for (const element of doc.querySelectorAll("[aid]:not([id])"))
      element.id = markName(element.getAttribute("aid"));
    // An SVG can only load the book's pictures if it is inline.
    for (const picture of doc.querySelectorAll("img[src^='/flow/']")) {
      const drawing = flow(Number(picture.getAttribute("src")?.slice(6)));
      if (!/<image\b/.test(drawing)) continue;
      const svg = parseMarkup(drawing, "image/svg+xml").querySelector("svg");
      if (svg) picture.replaceWith(doc.importNode(svg, true));
    }
    fitPage(doc, file);
    return doc;
  };
  const spreads = readSpreads(file);
  return {
    sections: parts.map(
      (part, i): Section => ({
        href: String(i),
        size: part.bytes.length,
        spread: spreads.get(i),
        load: () => load(part),
      }),
    ),
    contents: readContents(file, ({ values }) => positionOf(...(values.get(6) ?? [])), hrefAt),
    resource: (path) => {
      const index = Number(path.match(/^flow\/(\d+)$/)?.[1]);
      if (!flows[index]) return null;
      const content = flow(index);
      return new Blob([content], { type: /<svg[\s>]/.test(content) ? "image/svg+xml" : "text/css" });
    },
  };
}

/** The text, followed by style sheets and SVGs. */
function readFlows(file: MobiFile): Uint8Array[] {
  const table = file.record(file.number(192));
  if (magicOf(table) !== "FDST") return [file.text];
  const view = viewOf(table);
  return Array.from({ length: view.getUint32(8) }, (_, i) =>
    file.text.subarray(view.getUint32(12 + i * 8), view.getUint32(16 + i * 8)),
  );
}

function readParts(file: MobiFile, text: Uint8Array, fragments: { at: number; length: number }[]): Part[] {
  const parts: Part[] = [];
  let next = 0;
  for (const { values } of readIndex(file, file.number(252)).entries) {
    const [start = 0, length = 0] = values.get(6) ?? [];
    let end = start + length;
    // A fragment is usually inserted where the previous one ended.
    let before: Uint8Array[] = [];
    let after = text.subarray(start, end);
    let done = 0;
    for (let left = values.get(1)?.[0] ?? 0; left > 0; left--) {
      const fragment = fragments[next++];
      if (!fragment) break;
      const at = Math.max(0, fragment.at - start);
      if (at < done) {
        after = join([...before, after]);
        before = [];
        done = 0;
      }
      before.push(after.subarray(0, at - done), text.subarray(end, end + fragment.length));
      after = after.subarray(at - done);
      done = at + fragment.length;
      end += fragment.length;
    }
    parts.push({ start, bytes: join([...before, after]) });
  }
  return parts.length ? parts : looseParts(text);
}

/** A truncated file has lost the table of its documents, but the beginning of each can still be recognised. */
function looseParts(text: Uint8Array): Part[] {
  const source = new TextDecoder("x-user-defined").decode(text);
  const starts = [...source.matchAll(/<\?xml\b/g)].map(({ index }) => index);
  if (!starts.length) starts.push(0);
  return starts.map((start, i) => ({ start, bytes: text.subarray(start, starts[i + 1]) }));
}

/** The name of the first element with an ID at or soon after this position. */
function nameAt(bytes: Uint8Array, position: number): string {
  const before = bytes.subarray(0, position + 1).lastIndexOf(0x3c);
  const isInside = before >= 0 && bytes.subarray(before, position).indexOf(0x3e) < 0;
  const start = isInside ? before : position;
  const markup = new TextDecoder().decode(bytes.subarray(start, start + 2000));
  for (const [tag] of markup.matchAll(/<[a-z][^>]*/gi)) {
    const name = tag.match(/\s(?:id|name)\s*=\s*["']([^"']+)/i)?.[1];
    if (name) return name;
    const mark = tag.match(/\said\s*=\s*["']([^"']+)/i)?.[1];
    if (mark) return markName(mark);
  }
  return "";
}

function markName(mark: string | null): string {
  return `aid-${mark}`;
}

/** Which side of a spread each fixed page is for, from a part of the original package document. */
function readSpreads(file: MobiFile): Map<number, Section["spread"]> {
  const spreads = new Map<number, Section["spread"]>();
  if (!file.facts.has(122)) return spreads;
  let record = file.resource(0);
  for (let i = 1; record && magicOf(record) !== "RESC"; i++) record = file.resource(i);
  for (const [item] of file.decode(record ?? new Uint8Array()).matchAll(/<itemref\b[^>]*/g)) {
    const page = item.match(/skelid="(\d+)"/)?.[1];
    const side = item.match(/page-spread-(left|right|center)/)?.[1];
    if (page && (side === "left" || side === "right" || side === "center")) spreads.set(Number(page), side);
  }
  return spreads;
}

/** All fixed pages have the same size, which the file's header specifies. */
function fitPage(doc: Document, file: MobiFile): void {
  const size = file.facts.get(126)?.[0];
  const [width, height] = size ? file.decode(size).split("x") : [];
  if (!width || !height || doc.querySelector("meta[name='viewport']")) return;
  const meta = doc.createElementNS("http://www.w3.org/1999/xhtml", "meta");
  meta.setAttribute("name", "viewport");
  meta.setAttribute("content", `width=${width}, height=${height}`);
  doc.querySelector("head")?.append(meta);
}
