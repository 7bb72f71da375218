/*
 * Checks how stored highlight styles are read, written back and turned into CSS, and that colours
 * outside the permitted forms give way to the default one. The CSS is compared as whole strings,
 * so even another space or order of declarations fails a case.
 */
import { expect, test } from "vitest";
import { buildHighlightStyleForType, formatHighlightValue, getHighlightValue } from "./highlightUtil";

test.each([
  ["wavy-#60A5FA", { styleType: "wavy", color: "#60A5FA" }],
  ["3", { styleType: "3", color: "" }], // only a number is an old style, not a string of digits
  ["", { styleType: "", color: "" }],
  [5, { styleType: "underline", color: "#000080" }],
  [9, { styleType: "background", color: "#FEF3CD" }],
  [-1, { styleType: "background", color: "#FEF3CD" }],
])("reads the highlight %j", (value, expected) => {
  expect(getHighlightValue(value)).toEqual(expected);
  // The other values have no way back: the empty string would return as "-", and a number as the
  // style it stands for.
  if (typeof value === "string" && value.includes("-")) expect(formatHighlightValue(expected)).toBe(value);
});

/**
 * The escapes are written out here, independently of the tested encoder. A bare # would start the
 * URL's fragment and cut the image off.
 */
const wave = (size: string, path: string) =>
  `url("data:image/svg+xml,%3Csvg xmlns='http%3A%2F%2Fwww.w3.org%2F2000%2Fsvg' ${size}%3E%3Cpath d='${path}' fill='none' stroke='%23FF0000' stroke-width='1.5'%2F%3E%3C%2Fsvg%3E")`;
/**
 * Only vertical text without a box takes this tile; a box takes the flat one in either direction.
 */
const upright = "width='3' height='6'";
const flat = "width='6' height='3'";

// #abc doubles to aabbcc, hence 170, 187, 204. Eight digits carry their own opacity and stay
// unchanged, and 4 is an index into the old numbered styles.
test.each([
  ["background-#FEF3CD", false, false, "background: rgba(254, 243, 205, 0.8);"],
  ["background-#abc", true, false, "background: rgba(170, 187, 204, 0.8); mix-blend-mode: multiply;"],
  ["background-#f3a6a68c", false, false, "background: #f3a6a68c;"],
  ["underline-#FF0000", true, true, "border-right: 2px solid #FF0000;"],
  ["underline-#FF0000", true, false, "border-bottom: 2px solid #FF0000;"],
  [
    "underline-#FF0000",
    false,
    true,
    "text-decoration: underline; text-decoration-color: #FF0000; text-decoration-thickness: 2px; text-decoration-skip-ink: none;",
  ],
  [
    "strikethrough-#FF0000",
    true,
    true,
    "background: linear-gradient(transparent calc(50% - 1px), #FF0000 calc(50% - 1px), #FF0000 calc(50% + 1px), transparent calc(50% + 1px));",
  ],
  [
    "strikethrough-#FF0000",
    false,
    true,
    "background: linear-gradient(to right, transparent calc(50% - 1px), #FF0000 calc(50% - 1px), #FF0000 calc(50% + 1px), transparent calc(50% + 1px));",
  ],
  [
    "wavy-#FF0000",
    true,
    true,
    `background-image: ${wave(flat, "M0 2 Q1.5 0 3 2 Q4.5 4 6 2")}; background-repeat: repeat-x; background-position: bottom; background-size: 6px 3px;`,
  ],
  [
    "wavy-#FF0000",
    false,
    true,
    `background-image: ${wave(upright, "M2 0 Q0 1.5 2 3 Q4 4.5 2 6")}; background-repeat: repeat-y; background-position: right; background-size: 3px 6px;`,
  ],
  [4, true, false, "border-bottom: 2px solid #FF0000;"],
  ["", false, false, "background: #FEF3CD;"],
])("draws %j, box %s, vertical %s", (value, isBoxStyle, isVertical, css) => {
  expect(buildHighlightStyleForType(value, isBoxStyle, isVertical)).toBe(css);
});

test.each(["red;} body{display:none", "url(//tracker.example)", "rgb(0,0,0);x:1", "'/><script>", "var(--x)"])(
  "the unsafe colour %j of an imported note is not inserted into the CSS",
  (color) => {
    for (const style of ["background", "underline", "strikethrough", "wavy", "other"]) {
      for (const isBoxStyle of [true, false]) {
        const css = buildHighlightStyleForType(`${style}-${color}`, isBoxStyle, true);
        // "rgb(0,0,0);x:1" begins like a permitted colour, but the pattern must match up to the
        // end. "var(--x)" is split at its hyphens, so only "var(" is checked.
        expect(css).toBe(buildHighlightStyleForType(`${style}-#FEF3CD`, isBoxStyle, true));
      }
    }
  },
);
