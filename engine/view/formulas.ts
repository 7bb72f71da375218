// Parts of MathML that browsers no longer support.

import { ownMark } from "../text/sectionText";

const MathML = "http://www.w3.org/1998/Math/MathML";

/** Replaces `mfenced` by the brackets and separators that it stands for. */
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
    // The element itself must go, since older browsers would draw the brackets twice.
    const row = fenced.ownerDocument.createElementNS(MathML, "mrow");
    if (fenced.id) row.id = fenced.id;
    const [open, close] = [fenced.getAttribute("open") ?? "(", fenced.getAttribute("close") ?? ")"];
    const isDrawn = ["()", "[]", "||"].includes(open + close) && fenced.querySelector("mtable");
    if (isDrawn) row.setAttribute("data-pavrik-fence", open);
    row.append(
      ...sign(isDrawn ? "" : open, "prefix"),
      ...fenced.childNodes,
      ...sign(isDrawn ? "" : close, "postfix"),
    );
    fenced.replaceWith(row);
  }
}

// Only mathematical fonts have brackets that stretch. Phones have none, so brackets around a matrix are drawn as lines.
export const formulaSheet = `
mo[${ownMark}]{font-family:"Cambria Math","STIX Two Math","Latin Modern Math","DejaVu Math TeX Gyre",math}
[data-pavrik-fence]{border:1px solid;border-color:transparent currentColor;margin:0.1em 0.15em}
[data-pavrik-fence="("]{border-radius:0.5em/50%;border-block-width:0;padding:0 0.1em}
[data-pavrik-fence="["]{border-image:linear-gradient(90deg,currentColor 0.3em,transparent 0 calc(100% - 0.3em),currentColor 0) 1}
[mathvariant*=bold]{font-weight:bold}
mtd[columnalign=left]{text-align:-webkit-left}
mtd[columnalign=right]{text-align:-webkit-right}
mlabeledtr{display:table-row}
`;
