// A simple XML parser for workers, which have no `DOMParser`. Names lose their prefixes. A
// truncated file yields its beginning.

import { Parser } from "htmlparser2";
import { claim } from "../memory";

export interface XmlNode {
  name: string;
  attributes: Record<string, string | undefined>;
  children: XmlNode[];
  text: string;
}

/**
 * Without a colon, `indexOf` gives -1 and the slice starts at 0, so the name stays whole: "w:jc"
 * becomes "jc", and "jc" stays "jc".
 */
const localName = (name: string) => name.slice(name.indexOf(":") + 1);

/**
 * Returns the outermost element, or an empty node if the text has none. `open` is the stack of
 * elements that are not closed yet, below them the nameless root.
 */
export function parseTree(xml: string): XmlNode {
  const root: XmlNode = { name: "", attributes: {}, children: [], text: "" };
  const open = [root];
  const parser = new Parser(
    {
      onopentag(name, given) {
        claim(100);
        // `descendants` recurses once per level, so the depth is limited here, before a hostile
        // nesting could exhaust the call stack.
        if (open.length > 1000) throw new Error("The XML is nested too deeply");
        const node: XmlNode = { name: localName(name), attributes: {}, children: [], text: "" };
        // Attributes with "rsid" in their name are dropped to save memory. If two differ only in
        // their prefix, the later one stays.
        for (const key in given) if (!key.includes("rsid")) node.attributes[localName(key)] = given[key];
        open.at(-1)?.children.push(node);
        open.push(node);
      },
      ontext(text) {
        // The parser may deliver one text in several pieces, so they are joined. A node holds only
        // its direct text, not that of its children.
        const node = open.at(-1);
        if (node) node.text += text;
      },
      onclosetag: () => void open.pop(),
    },
    { xmlMode: true },
  );
  parser.end(xml);
  return root.children[0] ?? root;
}

export function child(node: XmlNode | undefined, name: string): XmlNode | undefined {
  return node?.children.find((each) => each.name === name);
}

export function childrenOf(node: XmlNode | undefined, name: string): XmlNode[] {
  return node?.children.filter((each) => each.name === name) ?? [];
}

/** The `val` attribute, which most properties have: `<w:jc w:val="center"/>`. */
export function valueIn(node: XmlNode | undefined, name: string): string | undefined {
  return child(node, name)?.attributes.val;
}

/** All descendants with this name, except those inside another match. */
export function descendants(node: XmlNode | undefined, name: string): XmlNode[] {
  return node?.children.flatMap((each) => (each.name === name ? [each] : descendants(each, name))) ?? [];
}

export function textIn(node: XmlNode | undefined): string {
  return descendants(node, "t")
    .map(({ text }) => text)
    .join("");
}

/**
 * The mere presence of a property switches it on: `<w:b/>` is on, `<w:b w:val="0"/>` is off, and a
 * missing element is off. "none" covers underlines and highlights.
 */
export function isOn(property: XmlNode | undefined): boolean {
  return property !== undefined && !/^(0|false|off|none)$/.test(property.attributes.val ?? "");
}
