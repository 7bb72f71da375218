// Colours and gradients.

import { type Drawing, fromInks } from "../paged/drawing";
import { short, svg } from "../paged/elements";
import { attribute, child, children, type Maybe, numbersIn, numeric, textOf } from "../paged/xml";
import type { OfdDocument } from "./document";

export function paintOf(color: Element, document: OfdDocument, drawing: Drawing): string | undefined {
  const shading = child(color, "AxialShd") ?? child(color, "RadialShd");
  if (!shading) {
    // Mesh gradients are approximated by one of their colours.
    const corner = child(child(color, "GouraudShd") ?? child(color, "LaGouraudShd"), "Point", "Color");
    // A mesh without a readable corner colour falls back to the element itself, which is also the
    // case for ordinary colours.
    return plainColor(corner ?? color, document);
  }
  const segments = children(shading, "Segment");
  // Stops without a position are spread evenly: three of them lie at 0, 0.5 and 1.
  const stops = segments.map((segment, i) =>
    svg("stop", {
      offset: numeric(segment, "Position") ?? i / (segments.length - 1),
      "stop-color": plainColor(child(segment, "Color"), document),
    }),
  );
  const [[x1 = 0, y1 = 0] = [], [x2 = 0, y2 = 0] = []] = ["StartPoint", "EndPoint"].map((name) =>
    numbersIn(attribute(shading, name)),
  );
  // SVG's name for "Direct" is "pad". Other values only need lower case, such as "Repeat".
  const spreadMethod = attribute(shading, "MapType")?.toLowerCase().replace("direct", "pad");
  const common = { gradientUnits: "userSpaceOnUse", spreadMethod };
  if (shading.localName === "AxialShd") {
    const unit = spreadMethod !== "pad" && numeric(shading, "MapUnit");
    // One repetition covers only the map unit, so the axis is shortened in its own direction. With
    // points 100 apart and a unit of 25, the share is 0.25. Without a unit the whole axis is used.
    const share = unit ? unit / Math.hypot(x2 - x1, y2 - y1) : 1;
    const line = { x1, y1, x2: x1 + (x2 - x1) * share, y2: y1 + (y2 - y1) * share };
    return drawing.define("linearGradient", { ...common, ...line }, stops);
  }
  const circles = {
    fx: x1,
    fy: y1,
    fr: numeric(shading, "StartRadius"),
    cx: x2,
    cy: y2,
    r: numeric(shading, "EndRadius"),
  };
  return drawing.define("radialGradient", { ...common, ...circles }, stops);
}

function plainColor(color: Maybe, document: OfdDocument): string | undefined {
  const space = document.resource(color, "ColorSpace");
  // A colour has its own value or the index of one in the palette of its colour space. A missing
  // index becomes -1, which selects nothing.
  const value =
    attribute(color, "Value") ?? textOf(children(child(space, "Palette"))[numeric(color, "Index") ?? -1]);
  const full = 2 ** (numeric(space, "BitsPerComponent") ?? 8) - 1;
  // Hexadecimal digits may be joined or separate: "#ff8000" and "#ff #80 #00" both give 255, 128
  // and 0. These are divided by the highest value, 255 for eight bits, so that the parts range
  // from 0 to 1.
  const parts = (value.match(/#[\da-f]{2}|(?<=#[\da-f]+)[\da-f]{2}|[\d.]+/gi) ?? []).map(
    (part) => (value.includes("#") ? Number.parseInt(part.replace("#", ""), 16) : Number(part)) / full,
  );
  const [grey] = parts;
  if (grey === undefined) return undefined;
  // With fewer than three parts, the first one is a grey level and serves for red, green and blue.
  const levels = (parts.length < 3 ? [grey, grey, grey] : parts).map((part) => Math.round(255 * part));
  // Four parts count as inks unless the colour space says RGB; in that case the fourth is dropped.
  const isInks = parts.length > 3 && attribute(space, "Type") !== "RGB";
  return `rgba(${isInks ? fromInks(parts) : levels.slice(0, 3)},${short((numeric(color, "Alpha") ?? 255) / 255)})`;
}
