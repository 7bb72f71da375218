// The text of a document, and all ways to refer to a place in it.
//
// It is the text of the book's own markup in document order, and a place is an offset in it. Each picture counts as one
// character, so that pages without text have places as well. Ruby annotations and elements that are never displayed do
// not count. The same rules apply to the displayed copy, where everything that the engine has added is skipped: marks
// may split its text nodes in any way.

import * as CFI from "foliate-js/epubcfi.js";

export const PICTURE = "\ufffc";

const uncounted = new Set(["style", "rt", "rp", "head", "title", "select", "textarea"]);
const banned = new Set(
  "script iframe frame frameset embed base meta link template dialog portal fencedframe".split(" "),
);
const pictures = new Set(["img", "svg"]);

/** Marks elements with text that the engine has added. */
export const ownMark = "data-pavrik-own";

export type Unit = Text | Element;

export function isText(node: Node): node is Text {
  return node.nodeType === 3 || node.nodeType === 4;
}

/**
 * Elements that are left out of the displayed copy, including their content. An audio
 * element without controls is invisible.
 */
export function isLeftOut(element: Element): boolean {
  return (
    banned.has(element.localName) || (element.localName === "audio" && !element.hasAttribute("controls"))
  );
}

export function isElement(node: Node): node is Element {
  return node.nodeType === 1;
}

/** The text nodes and pictures below `root`, with their start offsets. */
export class UnitList {
  readonly units: Unit[] = [];
  readonly starts: number[] = [];
  readonly length: number;
  /** Indices of units that follow a forced line break. */
  readonly breaks = new Set<number>();
  readonly #indices = new Map<Node, number>();

  constructor(
    readonly root: Element,
    readonly from = 0,
  ) {
    let length = from;
    let node: Node | null = root;
    while (node) {
      let below: Node | null = null;
      if (isText(node)) {
        if (node.length) {
          this.#indices.set(node, this.units.length);
          this.units.push(node);
          this.starts.push(length);
          length += node.length;
        }
      } else if (isElement(node)) {
        const name = node.localName;
        if (name === "br") this.breaks.add(this.units.length);
        if (node !== root && pictures.has(name)) {
          this.#indices.set(node, this.units.length);
          this.units.push(node);
          this.starts.push(length);
          length += 1;
        } else if (!uncounted.has(name) && !isLeftOut(node) && !node.hasAttribute(ownMark)) {
          below = node.firstChild;
        }
      }
      node = below ?? following(node, root);
    }
    this.length = length - from;
  }

  get end(): number {
    return this.from + this.length;
  }

  /** Index of the unit with the character at `offset`; the last unit for an offset past the end. */
  indexAt(offset: number): number {
    let low = 0;
    let high = this.units.length - 1;
    while (low < high) {
      const middle = (low + high + 1) >> 1;
      if ((this.starts[middle] ?? 0) <= offset) low = middle;
      else high = middle - 1;
    }
    return low;
  }

  /** Offset of a position in the tree. A position inside a skipped node counts as the next one after it. */
  offsetOf(node: Node, nodeOffset: number): number {
    const index = this.#indices.get(node);
    if (index !== undefined && isText(node))
      return (this.starts[index] ?? 0) + Math.min(nodeOffset, node.length);
    let next: Node | null;
    if (isText(node) || !node.childNodes[nodeOffset]) next = isText(node) ? node : after(node, this.root);
    else next = node.childNodes[nodeOffset] ?? null;
    while (next) {
      const found = this.#indices.get(next);
      if (found !== undefined) return this.starts[found] ?? this.from;
      next = next.firstChild ?? following(next, this.root);
    }
    return this.end;
  }

  /** The position in the tree before the character at `offset`. */
  pointAt(offset: number): { node: Node; offset: number } {
    const index = this.indexAt(offset);
    const unit = this.units[index];
    if (!unit) return { node: this.root, offset: 0 };
    if (isText(unit)) {
      return { node: unit, offset: Math.max(0, Math.min(offset - (this.starts[index] ?? 0), unit.length)) };
    }
    const parent = unit.parentNode ?? this.root;
    return { node: parent, offset: Array.prototype.indexOf.call(parent.childNodes, unit) };
  }

  /** A short part of the text, without concatenating all of it. */
  slice(start: number, end: number): string {
    let part = "";
    for (let i = this.indexAt(start); i < this.units.length; i++) {
      const unit = this.units[i];
      const at = this.starts[i] ?? 0;
      if (!unit || at >= end) break;
      part += (isText(unit) ? unit.data : PICTURE).slice(Math.max(0, start - at), end - at);
    }
    return part;
  }

  join(): string {
    return this.units.map((unit) => (isText(unit) ? unit.data : PICTURE)).join("");
  }
}

function following(node: Node, root: Node): Node | null {
  let at: Node | null = node;
  while (at && at !== root) {
    if (at.nextSibling) return at.nextSibling;
    at = at.parentNode;
  }
  return null;
}

function after(node: Node, root: Node): Node | null {
  return node === root ? null : following(node, root);
}

export class SectionText extends UnitList {
  #text: string | undefined;

  constructor(
    readonly document: Document,
    readonly index: number,
    readonly cfiStep: string,
  ) {
    super(document.querySelector("body") ?? document.documentElement);
  }

  get text(): string {
    this.#text ??= this.join();
    return this.#text;
  }

  offsetOfElement(element: Element): number {
    return this.offsetOf(element, 0);
  }

  /** The element with this id or anchor name. */
  elementOfId(id: string): Element | null {
    const names = [id];
    try {
      names.push(decodeURIComponent(id));
    } catch {
      // The ID is not percent-encoded.
    }
    for (const name of names) {
      const element =
        this.document.getElementById(name) ?? this.document.querySelector(`[name="${CSS.escape(name)}"]`);
      if (element && this.root.contains(element)) return element;
    }
    return null;
  }

  offsetOfId(id: string): number | null {
    const element = this.elementOfId(id);
    return element && this.offsetOfElement(element);
  }

  cfiAt(offset: number): string {
    const { node, offset: inner } = this.pointAt(offset);
    const local = isText(node) ? cfiSteps(node, inner) : cfiSteps(node.childNodes[inner] ?? node);
    return CFI.joinIndir(this.cfiStep, `epubcfi(${local})`);
  }

  offsetOfCfi(cfi: string): number | null {
    try {
      const parts = CFI.parse(cfi);
      const path = "parent" in parts ? parts.parent : parts;
      if (path.length < 2) return 0;
      path.shift();
      const range = CFI.toRange(this.document, parts);
      return this.offsetOf(range.startContainer, range.startOffset);
    } catch {
      return null;
    }
  }
}

/**
 * The steps of a CFI from the root element to a node: even numbers for elements, odd ones for the text between them.
 */
function cfiSteps(node: Node, offset = 0): string {
  const root = node.ownerDocument?.documentElement;
  let steps = "";
  if (isText(node)) {
    let start = offset;
    let sibling = node.previousSibling;
    for (; sibling && !isElement(sibling); sibling = sibling.previousSibling) {
      if (isText(sibling)) start += sibling.length;
    }
    steps = `/${2 * elementsUpTo(sibling) + 1}:${start}`;
  }
  let at = isElement(node) ? node : node.parentElement;
  for (; at && at !== root; at = at.parentElement) {
    const id = at.id ? `[${at.id.replace(/[\^[\](),;=]/g, "^$&")}]` : "";
    steps = `/${2 * elementsUpTo(at)}${id}${steps}`;
  }
  return steps;
}

function elementsUpTo(element: Element | null): number {
  let count = 0;
  for (let at = element; at; at = at.previousElementSibling) count++;
  return count;
}
