// Highlight styles: how they are stored as text, and the CSS that draws them. The reader engine includes this file, so
// it must not import anything.

export interface HighlightValue {
  /** "background", "underline", "strikethrough" or "wavy". */
  styleType: string;
  color: string;
}

const defaultColor = "#FEF3CD";

// Older versions stored an index into this list.
const numberedHighlights: readonly HighlightValue[] = [
  { styleType: "background", color: "#FEF3CD" },
  { styleType: "background", color: "#FBFACC" },
  { styleType: "background", color: "#CEFACD" },
  { styleType: "background", color: "#CDE9FA" },
  { styleType: "underline", color: "#FF0000" },
  { styleType: "underline", color: "#000080" },
  { styleType: "underline", color: "#0000FF" },
  { styleType: "underline", color: "#2EFF2E" },
];

/** Parses a stored highlight style, including the numbers in old notes. */
export function getHighlightValue(value: string | number): HighlightValue {
  if (typeof value === "number") {
    return { ...(numberedHighlights[value] ?? { styleType: "background", color: defaultColor }) };
  }
  const [styleType = "", color = ""] = value.split("-");
  return { styleType, color };
}

export function formatHighlightValue(value: HighlightValue): string {
  return `${value.styleType}-${value.color}`;
}

/**
 * Returns the colour if it is safe to insert into CSS (hex, a name, rgb() or rgba()), otherwise the default colour.
 * Notes come from other devices and files, so their colours are untrusted.
 */
export function safeColor(color: string): string {
  const isHex = /^#?([0-9a-f]{3,4}|[0-9a-f]{6}|[0-9a-f]{8})$/i.test(color);
  const isName = /^[a-z]+$/i.test(color);
  const isRgb = /^rgba?\([\d\s.,%/]+\)$/i.test(color);
  return isHex || isName || isRgb ? color : defaultColor;
}

/**
 * Returns the CSS declarations for a highlight. With `isBoxStyle` they draw on the element's box (background, border),
 * otherwise on its text (text-decoration).
 */
export function buildHighlightStyleForType(
  value: string | number,
  isBoxStyle: boolean,
  isVertical: boolean,
): string {
  const { styleType, color: storedColor } = getHighlightValue(value);
  const color = safeColor(storedColor);
  switch (styleType) {
    case "underline":
      if (isBoxStyle) return `border-${isVertical ? "right" : "bottom"}: 2px solid ${color};`;
      return textLine("underline", color);
    case "strikethrough":
      if (isBoxStyle) return strikeGradient("", color);
      return isVertical ? strikeGradient("to right, ", color) : textLine("line-through", color);
    case "wavy":
      if (isBoxStyle) return waveImage(false, color);
      if (isVertical) return waveImage(true, color);
      return (
        `text-decoration-line: underline; text-decoration-style: wavy; text-decoration-color: ${color}; ` +
        "text-decoration-thickness: 2px; text-decoration-skip-ink: none;"
      );
    case "background":
      return `background: ${translucent(color)};${isBoxStyle ? " mix-blend-mode: multiply;" : ""}`;
    default:
      return `background: ${color};`;
  }
}

function textLine(line: "underline" | "line-through", color: string): string {
  return (
    `text-decoration: ${line}; text-decoration-color: ${color}; ` +
    "text-decoration-thickness: 2px; text-decoration-skip-ink: none;"
  );
}

function strikeGradient(direction: string, color: string): string {
  return (
    `background: linear-gradient(${direction}transparent calc(50% - 1px), ${color} calc(50% - 1px), ` +
    `${color} calc(50% + 1px), transparent calc(50% + 1px));`
  );
}

function waveImage(isVertical: boolean, color: string): string {
  const [width, height] = isVertical ? [3, 6] : [6, 3];
  const path = isVertical ? "M2 0 Q0 1.5 2 3 Q4 4.5 2 6" : "M0 2 Q1.5 0 3 2 Q4.5 4 6 2";
  const svg =
    `<svg xmlns='http://www.w3.org/2000/svg' width='${width}' height='${height}'>` +
    `<path d='${path}' fill='none' stroke='${color}' stroke-width='1.5'/></svg>`;
  const encoded = svg.replace(/[<>/:#%]/g, (character) => encodeURIComponent(character));
  return (
    `background-image: url("data:image/svg+xml,${encoded}"); background-repeat: repeat-${isVertical ? "y" : "x"}; ` +
    `background-position: ${isVertical ? "right" : "bottom"}; background-size: ${width}px ${height}px;`
  );
}

/** Makes a hex colour 80 % opaque, so that the text behind it stays readable. */
function translucent(color: string): string {
  const digits = color.replace("#", "");
  if (!/^([0-9a-f]{3}|[0-9a-f]{6})$/i.test(digits)) return color;
  const hex = digits.length === 3 ? digits.replace(/./g, "$&$&") : digits;
  const [red, green, blue] = [0, 2, 4].map((at) => Number.parseInt(hex.slice(at, at + 2), 16));
  return `rgba(${red}, ${green}, ${blue}, 0.8)`;
}

export interface HighlightPreviewStyle {
  background?: string;
  textDecoration?: string;
  textDecorationLine?: string;
  textDecorationStyle?: string;
  textDecorationColor?: string;
  textDecorationThickness?: string;
  textDecorationSkipInk?: string;
}

/** The inline style for the sample text in a style picker. @public */
export function buildHighlightPreviewStyle(styleType: string, color: string): HighlightPreviewStyle {
  const line = { textDecorationColor: color, textDecorationThickness: "2px", textDecorationSkipInk: "none" };
  switch (styleType) {
    case "underline":
      return { textDecoration: "underline", ...line };
    case "strikethrough":
      return { textDecoration: "line-through", ...line };
    case "wavy":
      return { textDecorationLine: "underline", textDecorationStyle: "wavy", ...line };
    default:
      return { background: color };
  }
}
