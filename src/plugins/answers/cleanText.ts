// A book's text as it goes to a translator or a model: in one line, without control characters.

/** Scripts that are written without blanks; Korean has them. */
const wide = "[\\u3000-\\u30FF\\u3400-\\u9FFF\\uF900-\\uFAFF\\uFF00-\\uFFEF]";
const breakInWideText = new RegExp(`(${wide})\\n(?=${wide})`, "g");

export function cleanText(text: string): string {
  return text
    .replace(/[^\P{Cc}\s]/gu, "")
    .replace(/\s+/g, (gap) => (/[\n\r]/.test(gap) ? "\n" : " "))
    .replace(breakInWideText, "$1")
    .replaceAll("\n", " ")
    .trim();
}
