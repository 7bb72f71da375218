// A formula in TeX as a line of text, for where nothing can set it: "\frac{1}{2}x^2" becomes "1/2 x²".

import { DOMParser, type Node } from "@xmldom/xmldom";
import temml from "temml";

/**
 * Has temml turn TeX into MathML, parses that as XML and folds the tree into one string from the
 * leaves up, the name of each node deciding how its children's texts join. Indices and exponents
 * become small signs from these tables or fall back to "_" and "^". Cases add spaces freely, since
 * texToText squeezes them at the end.
 */
const raised = scripts("0123456789+−-=()nikT′", "⁰¹²³⁴⁵⁶⁷⁸⁹⁺⁻⁻⁼⁽⁾ⁿⁱᵏᵀ′");
const lowered = scripts("0123456789+−-=()aeijknoprstuvx", "₀₁₂₃₄₅₆₇₈₉₊₋₋₌₍₎ₐₑᵢⱼₖₙₒₚᵣₛₜᵤᵥₓ");
const accents: Record<string, string> = {
  "^": "\u0302",
  ˆ: "\u0302",
  "~": "\u0303",
  "˜": "\u0303",
  "‾": "\u0304",
  "¯": "\u0304",
  "˙": "\u0307",
  "¨": "\u0308",
  "→": "\u20d7",
};

/** Throws for what is no TeX. */
export function texToText(tex: string): string {
  const markup = temml.renderToString(tex, { throwOnError: true, trust: false, xml: true });
  const root = new DOMParser().parseFromString(markup, "text/xml").documentElement;
  return root ? textOf(root).replace(/\s+/g, " ").trim() : "";
}

function textOf(node: Node): string {
  const children = Array.from(node.childNodes);
  const parts = () => children.map(textOf);
  // Fractions, roots and scripts have at most three children; longer rows leave these empty and
  // are rendered by their own case.
  const [base = "", first = "", second = ""] = children.length <= 3 ? parts() : [];
  switch (node.nodeName) {
    case "#text":
      // Signs that only say how the others belong together.
      return (node.nodeValue ?? "").replace(/[\u2061-\u2064\u200b]/g, "");
    case "mo":
      return parts()
        .join("")
        .replace(/^[\p{Sm}↔-⇿]$/u, " $& ");
    case "mspace":
      return " ";
    case "mfrac":
      // The space keeps what follows out of the denominator.
      return `${grouped(base)}/${grouped(first)} `;
    case "msqrt":
      return `√${grouped(parts().join(""))}`;
    case "mroot":
      // MathML puts the index after the radicand: a cube root of x gives "³√x".
      return `${script(first, raised, "^")}√${grouped(base)}`;
    case "msup":
      return around(base, script(first, raised, "^"));
    case "msub":
    case "munder":
      return around(base, script(first, lowered, "_"));
    case "mover":
      return around(base, accents[first.trim()] ?? script(first, raised, "^"));
    case "msubsup":
    case "munderover":
      return around(base, script(first, lowered, "_") + script(second, raised, "^"));
    case "mtable":
      return parts().join("; ");
    case "mtr":
      return parts()
        .filter((cell) => cell.trim())
        .join(", ");
    default:
      return parts().join("");
  }
}

/** A sum and its like stand apart from what follows. */
const around = (base: string, marks: string) =>
  /^\p{Sm}$/u.test(base.trim()) ? ` ${base.trim()}${marks} ` : base + marks;

/**
 * Letters, digits and points, a single sign or nothing stay bare; "a + b" becomes "(a + b)".
 */
function grouped(text: string): string {
  const plain = text.trim();
  return /^([\p{L}\p{N}.]*|.)$/u.test(plain) ? plain : `(${plain})`;
}

/**
 * All or nothing: raised "n + 1" gives "ⁿ⁺¹", but "2x" gives "^2x", as x has no raised sign. Empty
 * text gives no mark.
 */
function script(text: string, signs: ReadonlyMap<string, string>, mark: string): string {
  const plain = text.replace(/\s/g, "");
  const letters = [...plain].map((letter) => signs.get(letter));
  return letters.every(Boolean) ? letters.join("") : mark + grouped(text.length < 5 ? plain : text);
}

/**
 * Pairs signs by position, so both strings must keep the same order.
 */
function scripts(from: string, to: string): ReadonlyMap<string, string> {
  const signs = [...to];
  return new Map([...from].map((letter, at) => [letter, signs[at] ?? ""]));
}
