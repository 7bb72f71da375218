// The frame that book content stands in. Book pages are foreign: no script, address, form or frame of theirs may act
// or load. Three walls do it: the sandbox and the content policy, both here, and the cleaning of the tree before it
// is shown, in `cleanTree.ts`.

declare global {
  interface Window {
    /** Made by the page itself, while the app sends for the engine. */
    pavrikFrame?: Promise<HTMLIFrameElement>;
  }
}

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
  const made = window.pavrikFrame ?? createFrame();
  window.pavrikFrame = undefined;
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

export async function createFrame(parent: HTMLElement = document.body): Promise<HTMLIFrameElement> {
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
