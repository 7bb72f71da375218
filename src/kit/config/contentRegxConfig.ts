// The built-in chapter parsers for TXT books. `regex` matches a chapter's heading line. If it is empty, the reader
// engine detects the chapters itself.

import type { TextKey } from "@/locales/textKey";

export interface ContentParser {
  label: TextKey;
  value: string;
  /** What the parser is for. No screen shows it. */
  subtitle: string;
  regex: string;
}

export const ContentRegxConfig: readonly Readonly<ContentParser>[] = [
  {
    label: "Default parser",
    value: "Default parser",
    subtitle: "Suitable for most txt files",
    regex: "",
  },
  {
    label: "Chinese novel parser",
    value: "Chinese novel parser",
    subtitle: "Suitable for most Chinese novels, eg. 第一章，第2回",
    regex: String.raw`^\s*(第[0-9一二三四五六七八九十百千万零壹贰叁肆伍陆柒捌玖拾佰仟]+[章回])\s*`,
  },
  {
    label: "English novel parser",
    value: "English novel parser",
    subtitle: "Suitable for most English novels, eg. Chapter 1, Part II",
    regex: String.raw`^\s*(Chapter|Part|Book|CHAPTER|PART|BOOK)\s*`,
  },
  {
    label: "Number parser",
    value: "Number parser",
    subtitle: "Suitable for novels with number chapter titles, eg. 1, 2, 3",
    regex: String.raw`^\s*([0-9]+[\s.、：:·\-—]+|[一二三四五六七八九十百千万零]+[\s.、：:·\-—]+).+`,
  },
];
