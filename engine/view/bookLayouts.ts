// Ready-made layouts for whole books, for the user to choose from. They replace the book's styles for paragraphs and
// headings but not the settings that the user has made in the app.

import type { BookOpenOptions } from "../protocol";

// Beats the selectors of books, but not what the app marks as important.
const own = "html:not(#a)";
const headings = `${own} :is(h1,h2,h3,h4,h5,h6)`;

const sheets: Record<BookOpenOptions["bookLayout"], string> = {
  "": "",
  // Novels: indented paragraphs without gaps, quiet headings.
  pavrik: `${own} p{margin:0;text-indent:1.5em;text-align:justify;hyphens:auto;line-height:1.55}
${headings}{margin:2.2em 0 1.2em;text-align:center;font-weight:600;text-indent:0}
${own} :is(h1,h2,h3,h4,h5,h6,hr,blockquote,figure,table)+p{text-indent:0}
${own} :is(:lang(zh),:lang(ja)) p{text-indent:2em}
${own} blockquote{margin:1em 1.5em;font-size:0.95em}`,
  // Chinese web articles: generous line height, space between paragraphs, no indent.
  heti: `${own} p{margin:0.9em 0;text-indent:0;text-align:justify;line-height:1.75;letter-spacing:0.02em}
${headings}{margin:1.6em 0 0.8em;line-height:1.5;letter-spacing:0.05em;font-weight:600;text-align:start}
${own} blockquote{margin:1em 0;padding-inline-start:1.2em;border-inline-start:2px solid;opacity:0.85}`,
  // Printed Chinese books: an indent of two characters, emphasis marks.
  han: `${own} p{margin:0;text-indent:2em;text-align:justify;line-height:1.7;line-break:strict}
${headings}{margin:1.8em 0 1em;text-align:center;font-weight:700}
${own} em{font-style:normal;-webkit-text-emphasis:dot;text-emphasis:dot;-webkit-text-emphasis-position:under right;text-emphasis-position:under right}
${own} blockquote{margin:1em 2em;font-family:KaiTi,STKaiti,serif}`,
  // Articles: clear heading levels, marked quotations.
  typo: `${own} p{margin:1.1em 0;text-indent:0;text-align:justify;line-height:1.8}
${headings}{margin:1.4em 0 0.6em;font-weight:700;line-height:1.35;text-align:start}
${own} blockquote{margin:1em 0;padding:0.2em 1em;border-inline-start:4px solid;opacity:0.8}
${own} :is(ul,ol){padding-inline-start:1.8em}`,
  // Essays: an old-style typeface, italic headings, wide quotations.
  tufte: `${own} :is(p,li,blockquote){font-family:Palatino,"Palatino Linotype","Book Antiqua",Georgia,serif;line-height:1.6}
${own} p{margin:1.2em 0;text-indent:0;text-align:start}
${headings}{font-family:Palatino,"Palatino Linotype","Book Antiqua",Georgia,serif;font-style:italic;font-weight:400;margin:2em 0 0.8em;text-align:start}
${own} blockquote{margin:1.5em 2em}`,
  // All sizes and margins follow one typographic scale.
  typebase: `${own} p{margin:0 0 1.4em;text-indent:0;line-height:1.4;text-align:start}
${headings}{margin:1.4em 0 0.7em;line-height:1.2;font-weight:600;text-align:start}
${own} :is(ul,ol){margin:0 0 1.4em;padding-inline-start:1.4em}
${own} blockquote{margin:0 0 1.4em;padding-inline-start:1.4em;font-style:italic}`,
};

export function bookLayoutSheet(layout: BookOpenOptions["bookLayout"]): string {
  return sheets[layout] ?? "";
}
