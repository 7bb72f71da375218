// Converts Office formulas (OMML) to MathML.

import { escapeXml } from "../word/html";
import { child, childrenOf, textIn, valueIn, type XmlNode } from "./xml";

/** Formulas that map directly to a MathML element with these parts. */
const layouts: Record<string, [tag: string, ...parts: string[]]> = {
  sSup: ["msup", "e", "sup"],
  sSub: ["msub", "e", "sub"],
  sSubSup: ["msubsup", "e", "sub", "sup"],
  limLow: ["munder", "e", "lim"],
  limUpp: ["mover", "e", "lim"],
};

/**
 * `row` and `convert` call each other down the tree and return finished markup. Text from the
 * document enters it only through `escapeXml`.
 */
export function mathMlOf(formula: XmlNode, isOwnLine: boolean): string {
  return `<math${isOwnLine ? ' display="block"' : ""}>${row(formula)}</math>`;
}

const tag = (name: string, ...content: string[]) => `<${name}>${content.join("")}</${name}>`;
const sign = (text: string) => tag("mo", escapeXml(text));

/**
 * A missing part still gives an empty `mrow`. MathML tells base and scripts apart by position, so
 * each part must remain exactly one element.
 */
function row(node: XmlNode | undefined): string {
  return tag("mrow", node?.children.map(convert).join("") ?? "");
}

function convert(node: XmlNode): string {
  const part = (name: string) => row(child(node, name));
  // Options are in a child named after the element, such as `fPr` for `f`.
  const option = (name: string) => valueIn(child(node, `${node.name}Pr`), name);
  // `hasOwn` keeps an element named "constructor" from finding a member of the object prototype.
  const [layout, ...parts] = Object.hasOwn(layouts, node.name) ? (layouts[node.name] ?? []) : [];
  if (layout) return tag(layout, ...parts.map(part));
  switch (node.name) {
    case "r":
      return tokens(node);
    case "f":
      return `<mfrac${option("type") === "noBar" ? ' linethickness="0"' : ""}>${part("num")}${part("den")}</mfrac>`;
    case "rad":
      // The base comes before the degree in `mroot`.
      return tag("mroot", part("e"), part("deg"));
    case "sPre":
      // The scripts stand before the expression, so they are attached to an empty base.
      return tag("msubsup", row(undefined), part("sub"), part("sup")) + part("e");
    case "nary": {
      const operator = option("chr") ?? "∫";
      // Integral signs have their limits beside them, others such as ∑ below and above.
      return (
        tag(/[∫-∳]/.test(operator) ? "msubsup" : "munderover", sign(operator), part("sub"), part("sup")) +
        part("e")
      );
    }
    case "d": {
      // Several expressions are joined by the separator: three give (a|b|c) by default.
      const inner = childrenOf(node, "e")
        .map(row)
        .join(sign(option("sepChr") ?? "|"));
      return tag("mrow", sign(option("begChr") ?? "("), inner, sign(option("endChr") ?? ")"));
    }
    case "acc":
      return `<mover accent="true">${part("e")}${sign(option("chr") ?? "^")}</mover>`;
    case "bar":
    case "groupChr":
      return tag(
        option("pos") === "top" ? "mover" : "munder",
        part("e"),
        sign(option("chr") ?? (node.name === "bar" ? "‾" : "⏟")),
      );
    case "func":
      return `${part("fName")}<mspace width="0.17em"></mspace>${part("e")}`;
    case "m":
      return tag(
        "mtable",
        ...childrenOf(node, "mr").map((line) =>
          tag("mtr", ...childrenOf(line, "e").map((cell) => tag("mtd", row(cell)))),
        ),
      );
    case "eqArr":
      // An equation array is a table with one column.
      return tag("mtable", ...childrenOf(node, "e").map((line) => tag("mtr", tag("mtd", row(line)))));
    default:
      // Unknown elements are replaced by their content, while properties and deletions vanish.
      return node.name.endsWith("Pr") || node.name === "del" ? "" : row(node);
  }
}

function tokens(run: XmlNode): string {
  const text = textIn(run);
  const properties = child(run, "rPr");
  if (child(properties, "nor")) return tag("mtext", escapeXml(text));
  // In upright text, adjacent letters form one name: "sin2x" gives "sin", "2" and "x". Otherwise
  // each letter is a variable. Spaces and "&" match nothing and are dropped.
  const pattern =
    valueIn(properties, "sty") === "p" ? /([\d.]+)|(\p{L}+)|[^\s&]/gu : /([\d.]+)|(\p{L})|[^\s&]/gu;
  return [...text.matchAll(pattern)]
    .map(([token, number, name]) => tag(number ? "mn" : name ? "mi" : "mo", escapeXml(token)))
    .join("");
}
