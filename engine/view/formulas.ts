// What formulas are written with and browsers no longer draw.

import { ownMark } from "../text/sectionText";

const MathML = "http://www.w3.org/1998/Math/MathML";

/** Brackets and separators that an element only names are put around and between its children. */
export function spellFences(root: DocumentFragment): void {
  for (const fenced of root.querySelectorAll("mfenced")) {
    const sign = (text: string, form: string) => {
      if (!text) return [];
      const operator = fenced.ownerDocument.createElementNS(MathML, "mo");
      operator.setAttribute(ownMark, "");
      operator.setAttribute("form", form);
      operator.textContent = text;
      return [operator];
    };
    const separators = [...(fenced.getAttribute("separators") ?? ",").replace(/\s/g, "")];
    for (const [i, child] of [...fenced.children].slice(1).entries()) {
      child.before(...sign(separators[i] ?? separators.at(-1) ?? "", "infix"));
    }
    // Browsers that know the element would draw them twice.
    const row = fenced.ownerDocument.createElementNS(MathML, "mrow");
    if (fenced.id) row.id = fenced.id;
    row.append(
      ...sign(fenced.getAttribute("open") ?? "(", "prefix"),
      ...fenced.childNodes,
      ...sign(fenced.getAttribute("close") ?? ")", "postfix"),
    );
    fenced.replaceWith(row);
  }
}

export const formulaSheet = `
[mathvariant*=bold]{font-weight:bold}
mtd[columnalign=left]{text-align:-webkit-left}
mtd[columnalign=right]{text-align:-webkit-right}
mlabeledtr{display:table-row}
`;
