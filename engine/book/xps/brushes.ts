// Colours and gradients.

import { type Drawing, fromInks } from "../paged/drawing";
import { matrixText, short, svg } from "../paged/elements";
import { attribute, descendants, numbersIn, numeric } from "../paged/xml";

/**
 * "#AARRGGBB", "sc#a,r,g,b" in linear light, or "ContextColor profile a,c1,c2…". The first two may omit the opacity.
 */
export function colorOf(text: string, opacity = 1): string {
  // Six digits are padded with "ff" in front and are therefore opaque. "#80FF0000" gives an
  // opacity of 128/255 and pure red.
  const hex = text.match(/^\s*#([\da-f]{6,8})/i)?.[1]?.padStart(8, "f");
  const numbers = hex
    ? (hex.match(/../g) ?? []).map((pair) => Number.parseInt(pair, 16) / 255)
    : numbersIn(text.replace(/^\s*ContextColor\s+\S+/, ""));
  const isLinear = text.includes("sc#");
  const [alpha = 1, ...parts] = isLinear && numbers.length === 3 ? [1, ...numbers] : numbers;
  const levels = parts.map((part) => Math.round(255 * (isLinear ? fromLinear(part) : part)));
  const [grey = 0] = levels;
  // More than three channels are taken as inks and passed on unrounded. With fewer than three, the
  // first serves as a grey level, or black if there is none.
  const rgb = parts.length > 3 ? fromInks(parts) : parts.length < 3 ? [grey, grey, grey] : levels;
  return `rgba(${rgb.join(",")},${short(alpha * opacity)})`;
}

/**
 * Converts linear light to the sRGB curve: 0.5 becomes about 0.735, which is level 188 of 255.
 */
const fromLinear = (part: number) => (part <= 0.0031308 ? 12.92 * part : 1.055 * part ** (1 / 2.4) - 0.055);

/**
 * Defines the gradient in the drawing and returns the reference to paint with. The brush's opacity
 * is multiplied into each stop. Stops are sorted because SVG raises an offset that is lower than
 * the one before it.
 */
export function gradientOf(brush: Element, matrix: DOMMatrix, drawing: Drawing): string {
  const point = (name: string) => numbersIn(attribute(brush, name));
  const stops = descendants(brush, "GradientStop")
    .map((stop) => ({
      offset: numeric(stop, "Offset") ?? 0,
      "stop-color": colorOf(attribute(stop, "Color") ?? "", numeric(brush, "Opacity")),
    }))
    .sort((a, b) => a.offset - b.offset)
    .map((stop) => svg("stop", stop));
  const common = {
    gradientUnits: "userSpaceOnUse",
    spreadMethod: attribute(brush, "SpreadMethod")?.toLowerCase(),
  };
  if (brush.localName === "LinearGradientBrush") {
    const [[x1, y1], [x2, y2]] = [point("StartPoint"), point("EndPoint")];
    return drawing.define(
      "linearGradient",
      { ...common, x1, y1, x2, y2, gradientTransform: matrixText(matrix) },
      stops,
    );
  }
  const [x = 0, y = 0] = point("Center");
  const [originX = x, originY = y] = point("GradientOrigin");
  const [across, down] = [numeric(brush, "RadiusX") || 1, numeric(brush, "RadiusY") || 1];
  // The ellipse is drawn as a unit circle that the transform moves and stretches, so the origin is
  // converted to that circle. With the centre at 50, a radius of 20 and the origin at 60, fx is
  // 0.5. A radius of 0 is replaced by 1 above, which avoids dividing by zero.
  const circle = { cx: 0, cy: 0, r: 1, fx: (originX - x) / across, fy: (originY - y) / down };
  const gradientTransform = matrixText(matrix.translate(x, y).scale(across, down));
  return drawing.define("radialGradient", { ...common, ...circle, gradientTransform }, stops);
}
