// Reads an answer's markdown, with formulas between dollar signs or TeX's brackets. Of one that still grows, the end is
// held back as far as the next letters could change its shape.

import { Marked, type MarkedToken, type Token, Tokenizer, type TokenizerExtension } from "marked";

export interface FormulaToken {
  type: "formulaBlock" | "formula";
  raw: string;
  text: string;
}

export type Piece = MarkedToken | FormulaToken;

function formulas(level: "block" | "inline", opening: RegExp, whole: RegExp): TokenizerExtension {
  const type = level === "block" ? "formulaBlock" : "formula";
  return {
    name: type,
    level,
    start: (source) => opening.exec(source)?.index,
    tokenizer(source) {
      const [raw, ...forms] = whole.exec(source) ?? [];
      return raw ? { type, raw, text: forms.join("").trim() } : undefined;
    },
  };
}

const reader = new Marked({
  breaks: true,
  extensions: [
    formulas(
      "block",
      /\n {0,3}(\$\$|\\\[)/,
      /^\s*(?:\$\$([^$]+)\$\$|\\\[((?:(?!\\\])[\s\S])+)\\\]) *(?:\n|$)/,
    ),
    // "$5 and $6" are prices.
    formulas(
      "inline",
      /\$|\\[([]/,
      /^(?:\$\$([^$]+)\$\$|\$(?!\s)([^$\n]*[^$\s])\$(?!\d)|\\\((.+?)\\\)|\\\[(.+?)\\\])/,
    ),
  ],
});

/** A model that repeats itself writes "1. 1. 1. …", and each number would be a list within the one before. */
const DEEPEST = 8;

class ShallowTokenizer extends Tokenizer {
  private depth = 0;

  /** Beyond the limit, marks are plain text. */
  private within<Found>(read: () => Found | undefined): Found | undefined {
    if (this.depth === DEEPEST) return undefined;
    this.depth += 1;
    try {
      return read();
    } finally {
      this.depth -= 1;
    }
  }

  override list(source: string) {
    return this.within(() => super.list(source));
  }

  override blockquote(source: string) {
    return this.within(() => super.blockquote(source));
  }

  override link(source: string) {
    return this.within(() => super.link(source));
  }

  override emStrong(source: string, masked: string, before?: string) {
    return this.within(() => super.emStrong(source, masked, before));
  }

  override del(source: string, masked: string, before?: string) {
    return this.within(() => super.del(source, masked, before));
  }
}
reader.setOptions({ tokenizer: new ShallowTokenizer() });

/** The library's own type allows for extensions that are not there. */
export const piecesOf = (tokens: readonly Token[] = []): Piece[] =>
  tokens.filter((token): token is Piece => token.type !== "space" && token.type !== "def");

/** For one answer. While that grows, only its last blocks are read again. */
export function markdownReader(): (text: string, isGrowing?: boolean) => Piece[] {
  let done = { source: "", pieces: [] as Piece[] };
  return (text, isGrowing) => {
    if (!isGrowing) return piecesOf(reader.lexer(text));
    if (!text.startsWith(done.source)) done = { source: "", pieces: [] };
    const tokens = reader.lexer(settled(text.slice(done.source.length)));
    const all = [...done.pieces, ...piecesOf(tokens)];
    // The last block may still turn out to belong to the one before it.
    const open = tokens.filter(({ type }) => type !== "space").at(-2);
    const finished = tokens.slice(0, open ? tokens.indexOf(open) : 0);
    const source = done.source + finished.map(({ raw }) => raw).join("");
    if (text.startsWith(source)) done = { source, pieces: [...done.pieces, ...piecesOf(finished)] };
    return all;
  };
}

const count = (text: string, pattern: RegExp) => text.match(pattern)?.length ?? 0;

export function settled(text: string): string {
  if (count(text, /^\s*(```|~~~)/gm) % 2) return text.replace(/\n\s*[`~]{0,2}$/, "");
  const whole = withoutOpenFormula(text);
  // Code or a formula has just been closed.
  if (/(```|~~~|\$\$|\\\])\s*$/.test(whole)) return whole;
  const lines = whole.split("\n");
  const last = lines.pop() ?? "";
  const isRow = (line = "") => line.trimStart().startsWith("|");
  // Marks alone may become a list, a rule or a heading's underline; a row counts when it is whole.
  if (!isRow(last) && !/^[\s\d#*+=>`~_.$\\-]*$/.test(last)) return [...lines, closed(last)].join("\n");
  // A table's first row is one only with the line below it.
  if (isRow(lines.at(-1)) && !isRow(lines.at(-2))) lines.pop();
  return lines.join("\n");
}

function withoutOpenFormula(text: string): string {
  const prose = text.replace(/```[\s\S]*?```|`[^`\n]*`/g, (code) => " ".repeat(code.length));
  const bracket = prose.lastIndexOf("\\[");
  if (bracket > prose.lastIndexOf("\\]")) return text.slice(0, bracket);
  return count(prose, /\$\$/g) % 2 ? text.slice(0, prose.lastIndexOf("$$")) : text;
}

/** A line as it will look when what it has opened is closed. */
function closed(line: string): string {
  if (count(line, /`/g) % 2) return line.endsWith("`") ? line.slice(0, -1) : `${line}\``;
  let rest = line.replace(/!?\[([^\]]*)(\](\([^)]*)?)?$/, "$1").replace(/\\(\((?!.*\\\)).*)?$/, "");
  if (count(rest, /\$/g) % 2) rest = rest.replace(/\$(?![\d\s])[^$]*$/, "");
  rest = rest.replace(/[\s*~]+$/, "");
  const prose = rest.replace(/`[^`]*`|\$[^$]*\$|^\s*\* | \* /g, "");
  const isOpen = (mark: RegExp) => count(prose, mark) % 2 === 1;
  return rest + (isOpen(/\*/g) ? "*" : "") + (isOpen(/\*\*/g) ? "**" : "") + (isOpen(/~~/g) ? "~~" : "");
}
