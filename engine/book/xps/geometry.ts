// Paths. The abbreviated syntax is that of SVG except for the fill rule; the long form is converted to it.

import { attribute, children, flag, numbersIn } from "../paged/xml";
import type { Property } from "./scope";

/**
 * Two outlines of the same shape: `filled` leaves out figures that are not to be filled, and
 * `stroked` skips segments without a stroke. The matrix is not yet applied to the points.
 */
export interface Geometry {
  filled: string;
  stroked: string;
  rule: "evenodd" | "nonzero";
  matrix: DOMMatrix;
}

/**
 * One letter is enough for a whole list of points, because SVG repeats a command while numbers
 * follow: "L10 0 10 10" draws two lines.
 */
const segmentLetters: Record<string, string> = {
  PolyLineSegment: "L",
  PolyBezierSegment: "C",
  PolyQuadraticBezierSegment: "Q",
};

export function geometryOf({ text, element, scope }: Property): Geometry {
  const brief = text ?? attribute(element, "Figures") ?? "";
  // Without either sign, the rule is "evenodd", whereas SVG would default to "nonzero".
  const isNonZero = /^\s*F\s*1/.test(brief) || attribute(element, "FillRule") === "NonZero";
  // SVG does not allow a comma next to a command letter.
  let filled = brief.replace(/^\s*F\s*\d/, "").replace(/,/g, " ");
  let stroked = filled;
  for (const figure of children(element, "PathFigure")) {
    const start = `M${numbersIn(attribute(figure, "StartPoint")).join(" ")}`;
    const end = flag(figure, "IsClosed") ? "Z" : "";
    const segments = children(figure).map((segment) => ({
      ...stepOf(segment),
      isStroked: flag(segment, "IsStroked"),
    }));
    // A figure without the attribute is filled; only an explicit "false" excludes it.
    if (flag(figure, "IsFilled") !== false)
      filled += start + segments.map(({ letter, numbers }) => letter + numbers.join(" ")).join("") + end;
    // A segment without a stroke becomes a move to its end point, which is the last two numbers
    // for each kind of segment. The next one then starts in the right place.
    const lines = segments.map(({ letter, numbers, isStroked }) =>
      isStroked === false ? `M${numbers.slice(-2).join(" ")}` : letter + numbers.join(" "),
    );
    stroked += start + lines.join("") + end;
  }
  const matrix = element ? scope.matrix(element, "Transform") : new DOMMatrix();
  return { filled, stroked, rule: isNonZero ? "nonzero" : "evenodd", matrix };
}

function stepOf(segment: Element): { letter: string; numbers: number[] } {
  const numbers = (name: string) => numbersIn(attribute(segment, name));
  const letter = segmentLetters[segment.localName];
  if (letter) return { letter, numbers: numbers("Points") };
  // Segments that are not in the table are read as arcs, in SVG's order: radii, rotation, large
  // arc, sweep, end point. Size "10,5", clockwise, to "20,0" gives "A10 5 0 0 1 20 0".
  const bend = [flag(segment, "IsLargeArc"), attribute(segment, "SweepDirection") === "Clockwise"];
  const [turn = 0] = numbers("RotationAngle");
  return {
    letter: "A",
    numbers: [...numbers("Size"), turn, ...bend.map((is) => (is ? 1 : 0)), ...numbers("Point")],
  };
}
