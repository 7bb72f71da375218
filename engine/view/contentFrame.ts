// The frame that book content stands in, and everything that keeps it harmless. Book pages are
// foreign: no script, address, form or frame of theirs may act or load. Three walls do it, all here:
// the sandbox, the content policy, and the cleaning of the tree before it is shown.

import { isLeftOut } from "../text/sectionText";

const policy = [
  "default-src 'none'",
  "img-src blob: data:",
  "font-src blob: data:",
  "style-src 'unsafe-inline'",
].join("; ");

let sandbox = "allow-same-origin";

const shell = `<!doctype html><html><head><meta charset="utf-8"><meta http-equiv="Content-Security-Policy" content="${policy}"></head><body></body></html>`;

const ready: Promise<HTMLIFrameElement>[] = [];

/** Makes a frame ahead of its use: it loads while the book is being read. */
export function prepareFrame(meanwhile?: (frame: HTMLIFrameElement) => Promise<void>): void {
  if (ready.length) return;
  const made = createFrame();
  ready.push(made.then(meanwhile).then(() => made));
}

/** A fresh frame in an element. Only new browsers can move one that was made ahead and leave it its document. */
export async function takeFrameInto(parent: HTMLElement): Promise<HTMLIFrameElement> {
  const move: unknown = Reflect.get(parent, "moveBefore");
  if (!ready.length || typeof move !== "function") return createFrame(parent);
  const frame = await takeFrame();
  move.call(parent, frame, null);
  return frame;
}

/** A fresh frame in the page. It stays where it is: a frame that is moved loses its document. */
export function takeFrame(): Promise<HTMLIFrameElement> {
  return ready.pop() ?? createFrame();
}

async function createFrame(parent: HTMLElement = document.body): Promise<HTMLIFrameElement> {
  const frame = document.createElement("iframe");
  frame.setAttribute("sandbox", sandbox);
  frame.srcdoc = shell;
  frame.style.cssText = "position:fixed;border:0;margin:0;padding:0;background:transparent;visibility:hidden";
  const loaded = new Promise((resolve) => frame.addEventListener("load", resolve, { once: true }));
  parent.append(frame);
  await loaded;
  // Where no listener runs in such a frame, ours neither, no tap would come out of it. The policy still forbids scripts
  // there, and `cleanTree` takes refreshes away.
  if (sandbox === "allow-same-origin" && !isHeard(frame)) {
    sandbox = "allow-same-origin allow-scripts";
    frame.remove();
    return createFrame(parent);
  }
  // Links and buttons lead nowhere by themselves: what a tap means is decided by the engine.
  for (const event of ["click", "auxclick", "submit", "dragstart", "drop"]) {
    frame.contentDocument?.addEventListener(event, (happened) => happened.preventDefault(), true);
  }
  return frame;
}

function isHeard({ contentDocument }: HTMLIFrameElement): boolean {
  let isHeard = false;
  const hear = () => {
    isHeard = true;
  };
  contentDocument?.addEventListener("probe", hear, { once: true });
  contentDocument?.dispatchEvent(new Event("probe"));
  return isHeard;
}

const ops = "http://www.idpf.org/2007/ops";
const players = "audio, video, object, applet";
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

/** Takes out of a tree, not yet shown, what could act. Text that counts for positions stays. */
export function cleanTree(root: DocumentFragment | Element): void {
  for (const element of root.querySelectorAll("*")) if (isLeftOut(element)) element.remove();
  for (const element of root.querySelectorAll(players)) showFallback(element);
  // No tap would open it.
  for (const element of root.querySelectorAll("details")) element.setAttribute("open", "");
  for (const element of root.querySelectorAll(movers)) {
    if (/href/i.test(element.getAttribute("attributeName") ?? "")) element.remove();
  }
  for (const element of root.querySelectorAll("*")) cleanAttributes(element);
}

/** What a player holds is meant for readers who lack it, and takes its place. */
function showFallback(player: Element): void {
  const fallback = player.ownerDocument.createElementNS(player.namespaceURI, "pavrik-fallback");
  for (const { name, value } of player.attributes) {
    if (/^(id|class|style|hidden|lang|dir)$/.test(name)) fallback.setAttribute(name, value);
  }
  fallback.append(...player.childNodes);
  player.replaceWith(fallback);
}

export function cleanAttributes(element: Element): void {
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

export function isScriptAddress(address: string): boolean {
  // Browsers ignore white space and control characters inside the scheme.
  // biome-ignore lint/suspicious/noControlCharactersInRegex: those are what has to be ignored
  return /^(javascript|vbscript|data:text)/i.test(address.replace(/[\u0000-\u0020]/g, ""));
}
