// Removes active content from a book's markup. This is one of the three safeguards around the content frame.

import { isLeftOut, UnitList } from "../text/sectionText";

const ops = "http://www.idpf.org/2007/ops";
/** These elements play media or hide their text. */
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
/** The links are handled by the engine, and the pictures get a local address later. */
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

/** The greatest nesting depth that is kept. Layout time grows with each level, and no real book needs as many. */
const deepest = 100;

/** Removes active content from a tree before it is displayed. All text that counts for offsets stays. */
export function cleanTree(root: DocumentFragment | Element): void {
  flatten(root);
  for (const element of root.querySelectorAll("*")) if (isLeftOut(element)) element.remove();
  for (const element of root.querySelectorAll(players)) showFallback(element);
  // The frame handles no clicks, so the user could not open them.
  for (const element of root.querySelectorAll("details")) element.setAttribute("open", "");
  for (const element of root.querySelectorAll(movers)) {
    if (/href/i.test(element.getAttribute("attributeName") ?? "")) element.remove();
  }
  for (const element of root.querySelectorAll("*")) cleanAttributes(element);
}

/**
 * Moves elements that are nested too deeply up to the deepest level allowed.
 * Thousands of levels crash the browser's tab.
 */
function flatten(root: DocumentFragment | Element): void {
  let level = [...root.children];
  for (let depth = 1; depth < deepest && level.length; depth++)
    level = level.flatMap(({ children }) => [...children]);
  for (const element of level) element.replaceChildren(...new UnitList(element).units);
}

/** Replaces a media element by its fallback content. */
function showFallback(player: Element): void {
  const fallback = player.ownerDocument.createElementNS(player.namespaceURI, "pavrik-fallback");
  for (const { name, value } of player.attributes) {
    if (/^(id|class|style|hidden|lang|dir)$/.test(name)) fallback.setAttribute(name, value);
  }
  // The book's height was meant for the video, not for this text.
  const room = "height:auto !important;min-height:0 !important;max-height:none !important";
  fallback.setAttribute("style", `${player.getAttribute("style") ?? ""};${room}`);
  fallback.append(...player.childNodes);
  player.replaceWith(fallback);
}

function cleanAttributes(element: Element): void {
  const type = element.getAttributeNS(ops, "type");
  if (type) {
    // Books select this attribute by its namespace, and the app's sheet without, so both forms are needed.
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
