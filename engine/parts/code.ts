// Syntax highlighting for program code.

import hljs from "highlight.js/lib/common";

export interface Token {
  start: number;
  end: number;
  /** The class name, such as "hljs-string". */
  kind: string;
}

export function tokens(code: string, language: string): Token[] {
  if (!hljs.getLanguage(language)) return [];
  const { value } = hljs.highlight(code, { language, ignoreIllegals: true });
  // The library returns HTML. It is only parsed and never inserted into the page.
  const body = new DOMParser().parseFromString(`<pre>\n${value}</pre>`, "text/html").body;
  const found: Token[] = [];
  const walker = document.createTreeWalker(body, NodeFilter.SHOW_TEXT);
  let at = 0;
  for (let node = walker.nextNode(); node; node = walker.nextNode()) {
    const length = node.nodeValue?.length ?? 0;
    const kind = node.parentElement?.className ?? "";
    if (kind) found.push({ start: at, end: at + length, kind });
    at += length;
  }
  return found;
}
