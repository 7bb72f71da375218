// Takes out of a book's tree what could act in the content frame: one of the three walls around it.

import { isLeftOut, UnitList } from "../text/sectionText";

const ops = "http://www.idpf.org/2007/ops";
/** They play, or move their text out of sight. */
const players = "audio, video, object, applet, marquee";
const movers = "animate, set, animateTransform, animateMotion";
const addresses = new Set([
  "href",
  "xlink:href",
  "src",
  "action",
  "formaction",
  "data",
  "poster",
  "background",
]);
/** Links, whose taps the engine handles, and pictures, which get a local address afterwards. */
const pointing = new Set(["a", "area", "img", "image", "input"]);
const harmful = new Set([
  "target",
  "ping",
  "download",
  "srcdoc",
  "srcset",
  "autofocus",
  "contenteditable",
  "popover",
]);

/** No book needs as many boxes within each other. Each takes longer to lay out than the one around it. */
const deepest = 100;

/** Takes out of a tree, not yet shown, what could act. Text that counts for positions stays. */
export function cleanTree(root: DocumentFragment | Element): void {
  flatten(root);
  for (const element of root.querySelectorAll("*")) if (isLeftOut(element)) element.remove();
  for (const element of root.querySelectorAll(players)) showFallback(element);
  // No tap would open it.
  for (const element of root.querySelectorAll("details")) element.setAttribute("open", "");
  for (const element of root.querySelectorAll(movers)) {
    if (/href/i.test(element.getAttribute("attributeName") ?? "")) element.remove();
  }
  for (const element of root.querySelectorAll("*")) cleanAttributes(element);
}

/** What lies too deep stands in its outermost boxes alone: thousands of them end the browser's tab. */
function flatten(root: DocumentFragment | Element): void {
  let level = [...root.children];
  for (let depth = 1; depth < deepest && level.length; depth++)
    level = level.flatMap(({ children }) => [...children]);
  for (const element of level) element.replaceChildren(...new UnitList(element).units);
}

/** What a player holds is meant for readers who lack it, and takes its place. */
function showFallback(player: Element): void {
  const fallback = player.ownerDocument.createElementNS(player.namespaceURI, "pavrik-fallback");
  for (const { name, value } of player.attributes) {
    if (/^(id|class|style|hidden|lang|dir)$/.test(name)) fallback.setAttribute(name, value);
  }
  // A text needs another height than the film that the book made room for.
  const room = "height:auto !important;min-height:0 !important;max-height:none !important";
  fallback.setAttribute("style", `${player.getAttribute("style") ?? ""};${room}`);
  fallback.append(...player.childNodes);
  player.replaceWith(fallback);
}

function cleanAttributes(element: Element): void {
  const type = element.getAttributeNS(ops, "type");
  if (type) {
    // Books match this attribute in its namespace, the app's sheet without one: both get theirs.
    const plain = document.createAttribute("epub:type");
    plain.value = type;
    element.setAttributeNode(element.ownerDocument.adoptNode(plain));
  }
  const mayPoint = pointing.has(element.localName);
  for (const { name, value } of [...element.attributes]) {
    const lower = name.toLowerCase();
    const isAddress = addresses.has(lower) && !value.startsWith("#");
    const acts = lower.startsWith("on") || harmful.has(lower);
    if (acts || (isAddress && (!mayPoint || isScriptAddress(value)))) element.removeAttribute(name);
  }
}

function isScriptAddress(address: string): boolean {
  // Browsers ignore white space and control characters inside the scheme.
  // biome-ignore lint/suspicious/noControlCharactersInRegex: those are what has to be ignored
  return /^(javascript|vbscript|data:text)/i.test(address.replace(/[\u0000-\u0020]/g, ""));
}
