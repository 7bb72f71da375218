// Prepares a book's style sheet: finds the files that it refers to, and adapts its rules to a page layout by CSS
// columns. Each regular expression also matches at the end of the text when a closing character is missing, so that
// matching takes linear time.

import { isOutside, resolvePath } from "../book/links";

export interface FileInSheet {
  path: string;
  isFont: boolean;
}

export interface Sheet {
  imports: { path: string; media: string }[];
  /** `@namespace` rules must precede all others, including those of imported sheets. */
  namespaces: string[];
  parts: (string | FileInSheet)[];
}

const quoted = String.raw`"(?:[^"\\\n]|\\[^])*"?|'(?:[^'\\\n]|\\[^])*'?`;
const address = String.raw`url\(\s*(?:${quoted})?[^)]*\)?`;
const tokens = new RegExp(
  String.raw`/\*[^]*?(?:\*/|$)|@(?:import|namespace|charset)(?:${address}|${quoted}|[^;{])*;?|${address}|${quoted}|@font-face|\}`,
  "gi",
);

export function parseSheet(css: string, base: string): Sheet {
  const sheet: Sheet = { imports: [], namespaces: [], parts: [] };
  let rules = "";
  let done = 0;
  let isFont = false;
  for (const { 0: token, index } of css.matchAll(tokens)) {
    rules += css.slice(done, index);
    done = index + token.length;
    const kind = token.slice(0, 4).toLowerCase();
    if (kind === "@fon" || kind === "}") isFont = kind !== "}";
    if (kind === "@nam") sheet.namespaces.push(token);
    else if (kind === "@imp") {
      const [whole = "", source = ""] =
        token.match(new RegExp(String.raw`^@import\s*(${address}|${quoted})`, "i")) ?? [];
      const media = token.slice(whole.length).replace(";", "").trim();
      const href = hrefIn(source);
      if (href && !isOutside(href)) sheet.imports.push({ path: resolvePath(base, href).path, media });
    } else if (kind === "url(" && !/^(#|data:)/i.test(hrefIn(token))) {
      const href = hrefIn(token);
      const path = href && !isOutside(href) ? resolvePath(base, href).path : "";
      sheet.parts.push(fitRules(rules), { path, isFont });
      rules = "";
    } else if (kind !== "@cha" && !kind.startsWith("/*")) rules += token;
  }
  sheet.parts.push(fitRules(rules + css.slice(done)));
  return sheet;
}

function hrefIn(token: string): string {
  const inner = /^url\(/i.test(token) ? token.slice(4).replace(/\)$/, "") : token;
  return inner.trim().replace(/^["']|["']$/g, "");
}

/** Custom properties set by the engine's sheet: the widest side margin of a block, and the minimum line height. */
export const mostMargin = "--pavrik-most-margin";
export const leastLine = "--pavrik-least-line";
/** The book's own font size for a drop cap. */
export const initialSize = "--pavrik-initial-size";
export const initialLine = "--pavrik-initial-line";

/** The usual body font size in the units that books use. */
const sizesOfText: Record<string, number> = { px: 16, pt: 12, em: 1, rem: 1, "%": 100 };

const columnBreak = /^(always|page|left|right|recto|verso)\b/i;
const orientations: Record<string, string> = {
  "vertical-right": "mixed",
  "rotate-right": "sideways",
  "sideways-right": "sideways",
};

/** Caps a block's side margins on narrow pages. */
function fitMargins(css: string): string {
  return css.replace(
    /(?<=^|[{;\s])(margin(?:-left|-right|-inline(?:-start|-end)?)?)\s*:\s*([\w.%+ -]+)/gi,
    (whole, property: string, value: string) => {
      const sizes = value.trim().split(/\s+/);
      if (sizes.length > 4 || !sizes.some(isWide)) return whole;
      if (property.toLowerCase() !== "margin") return `${property}:${sizes.map(capped).join(" ")}`;
      const [top = "0", right = top, bottom = top, left = right] = sizes;
      return `${property}:${top} ${capped(right)} ${bottom} ${capped(left)}`;
    },
  );
}

/** Whether a margin may be too wide for a narrow page. */
const isWide = (size: string) => Number.parseFloat(size) > 1 && /^\+?[\d.]+(?:[a-z]+|%)$/i.test(size);
const capped = (size: string) => (isWide(size) ? `min(${size},var(${mostMargin},999em))` : size);

/** A side bar of a web page, which lies in the margin that the text leaves for it, becomes as narrow as that margin. */
function fitSideBar(rule: string): string {
  if (!/margin-(?:left|right)\s*:\s*-100%/i.test(rule)) return rule;
  return rule.replace(/(?<=^|[;\s])width\s*:\s*([\w.%]+)/gi, (_, width: string) => `width:${capped(width)}`);
}

/** Makes a line height in pixels or points relative, so that it grows with the font size. */
function fitLines(rule: string): string {
  const fixed = /((?:^|[;\s])line-height\s*:\s*)([\d.]+)(px|pt)(?!\w)/gi;
  return rule.replace(fixed, (whole, name: string, height: string, unit: string) => {
    if (!Number(height)) return whole;
    const size = sizeIn(rule, unit);
    return name + (size ? Number(height) / size : `max(${height}${unit},var(${leastLine},0px))`);
  });
}

/** The rule's font size, if given in this unit. */
function sizeIn(rule: string, unit: string): number {
  const size = new RegExp(String.raw`(?:^|[;\s])font-size\s*:\s*([\d.]+)${unit}(?!\w)`, "i").exec(rule)?.[1];
  return Number(size) || 0;
}

/** Marks a drop cap, so that it keeps its size when the user changes the font size and line height. */
function markInitial(rule: string): string {
  if (!/float\s*:\s*(?:left|right|inline)/i.test(rule)) return rule;
  const share = Math.max(...Object.entries(sizesOfText).map(([unit, usual]) => sizeIn(rule, unit) / usual));
  if (share < 1.5) return rule;
  const line = /(?:^|[;\s])line-height\s*:\s*([^;!}]+)/i.exec(rule)?.[1] ?? "1";
  return `${rule};${initialSize}:${share}em;${initialLine}:${line}`;
}

/** Renames old e-book properties to standard ones, and replaces values that don't work in columns. */
function fitRules(css: string): string {
  const fitted = fitMargins(css).replace(/[^{}]+/g, (rule) => markInitial(fitLines(fitSideBar(rule))));
  return fitted.replace(
    /(?<=^|[{;\s])(-epub-[a-z-]+|(?:page-)?break-(?:before|after)|position|content-visibility|(?:-webkit-)?line-clamp)\s*:\s*([\w-]*)/gi,
    (whole, property: string, value: string) => {
      const name = property.toLowerCase().replace(/^-epub-|^page-/, "");
      if (name.startsWith("break-")) return columnBreak.test(value) ? `${name}:column` : whole;
      // It would cover the text of every page: to turn one, the document is scrolled.
      if (name === "position" && value === "fixed") return "position:absolute";
      if (name === "position") return value.endsWith("sticky") ? "position:static" : whole;
      // Truncated text, or text that is only laid out when it comes near the viewport, would be missing from the pages.
      if (name.endsWith("line-clamp")) return `${name}:none`;
      if (name === "content-visibility") return `${name}:${value === "auto" ? "visible" : value}`;
      if (name.startsWith("text-combine")) return `text-combine-upright:${value === "none" ? value : "all"}`;
      if (name === "text-orientation") return `${name}:${orientations[value] ?? value}`;
      // Old web views know these properties only with a prefix; new ones know both.
      if (name.startsWith("text-emphasis")) return `-webkit-${name}:${value}`;
      return `${name}:${value}`;
    },
  );
}
