/*
 * Checks texToText on whole formulas, each compared with its exact line of text, spaces included.
 */
import { expect, it } from "vitest";
import { texToText } from "./texToText";

// Backslashes are doubled for the string literals: four of them are TeX's row break, read as a
// semicolon.
it.each([
  ["E = mc^2", "E = mc²"],
  ["\\frac{-b \\pm \\sqrt{b^2-4ac}}{2a}", "(− b ± √(b² − 4ac))/2a"],
  ["\\sum_{i=1}^{n} x_i", "∑ᵢ₌₁ⁿ xᵢ"],
  ["\\int_0^\\infty e^{-x}\\,dx", "∫₀^∞ e^(−x) dx"],
  ["\\vec{a} \\cdot \\hat{b} \\le \\alpha", "a⃗ ⋅ b̂ ≤ α"],
  ["\\begin{pmatrix} 1 & 2 \\\\ 3 & 4 \\end{pmatrix}", "(1, 2; 3, 4)"],
  ["\\sqrt[3]{x+1} \\to \\text{some text}", "³√(x + 1) → some text"],
])("%s reads %s", (tex, text) => {
  expect(texToText(tex)).toBe(text);
});
