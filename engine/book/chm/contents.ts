// The metadata and the table of contents of a CHM. The latter is an HTML page with
// nested lists, or a set of binary tables.

import type { ContentsItem } from "../book";
import { htmlDocument } from "../markup";
import { viewOf } from "../office/officeArt";

export const settingCodes = { contents: 0, firstPage: 2, title: 3, language: 4 };

/** The records of the file "#SYSTEM" by their codes. */
export function settingsIn(system: Uint8Array): Map<number, Uint8Array> {
  const view = viewOf(system);
  const settings = new Map<number, Uint8Array>();
  for (let at = 4; at + 4 <= system.length; ) {
    const end = at + 4 + view.getUint16(at + 2, true);
    settings.set(view.getUint16(at, true), system.subarray(at + 4, end));
    at = end;
  }
  return settings;
}

export function untilZero(bytes: Uint8Array, start = 0): Uint8Array {
  const end = bytes.indexOf(0, start);
  return bytes.subarray(start, end < 0 ? undefined : end);
}

/** Many writers leave items and lists unclosed, so only an entry's nesting depth determines its place. */
export function contentsInPage(markup: string): ContentsItem[] {
  const top: ContentsItem[] = [];
  const open: { depth: number; item: ContentsItem }[] = [];
  for (const entry of htmlDocument(markup).querySelectorAll('object[type="text/sitemap" i]')) {
    const field = (name: string) =>
      entry.querySelector(`param[name="${name}" i]`)?.getAttribute("value")?.trim() ?? "";
    const item = { label: field("name"), href: field("local") || field("url"), subitems: [] };
    if (!item.label) continue;
    let depth = 0;
    for (let list = entry.closest("ul"); list; list = list.parentElement?.closest("ul") ?? null) depth++;
    while ((open.at(-1)?.depth ?? -1) >= depth) open.pop();
    (open.at(-1)?.item.subitems ?? top).push(item);
    open.push({ depth, item });
  }
  return top;
}

/** From the binary tables that list the pages of every CHM: as a tree if there is one, else in their order. */
export async function contentsInTables(
  read: (path: string) => Promise<Uint8Array | null>,
  decode: (bytes: Uint8Array) => string,
): Promise<ContentsItem[]> {
  const [topics, strings, places, addresses, tree] = await Promise.all(
    ["#TOPICS", "#STRINGS", "#URLTBL", "#URLSTR", "#TOCIDX"].map(read),
  );
  if (!topics || !strings || !places || !addresses) return [];
  const number = (bytes: Uint8Array, at: number) =>
    at + 4 <= bytes.length ? viewOf(bytes).getUint32(at, true) : 0;
  const topic = (index: number): ContentsItem => ({
    label: decode(untilZero(strings, number(topics, index * 16 + 4))),
    href: decode(untilZero(addresses, number(places, number(topics, index * 16 + 8) + 8) + 8)),
    subitems: [],
  });
  if (!tree)
    return Array.from({ length: topics.length >> 4 }, (_, i) => topic(i)).filter(({ label }) => label);
  const seen = new Set<number>();
  const branch = (first: number, depth: number): ContentsItem[] => {
    const items: ContentsItem[] = [];
    for (let at = first; at && !seen.has(at) && depth < 20; at = number(tree, at + 16)) {
      seen.add(at);
      const [flags, index] = [number(tree, at + 4), number(tree, at + 8)];
      const item = flags & 8 ? topic(index) : { label: decode(untilZero(strings, index)), href: "" };
      items.push({ ...item, subitems: flags & 4 ? branch(number(tree, at + 20), depth + 1) : [] });
    }
    return items;
  };
  return branch(number(tree, 0), 0);
}
