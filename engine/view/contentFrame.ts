// The frame that displays a book's content. That content is untrusted: it must not run scripts, load anything,
// navigate or submit forms. Three safeguards see to that: the sandbox and the content security policy, both set here,
// and the cleaning of the markup in `cleanTree.ts`.

declare global {
  interface Window {
    /** Created early by the page's own script, while the app loads the engine. */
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

/** Creates a frame in advance, so that it is ready when the second one is needed. */
export function prepareFrame(meanwhile?: (frame: HTMLIFrameElement) => Promise<void>): void {
  if (ready.length) return;
  const made = window.pavrikFrame ?? createFrame();
  window.pavrikFrame = undefined;
  ready.push(made.then(meanwhile).then(() => made));
}

/** Takes a new frame into an element. Only new browsers can move a prepared frame without reloading it. */
export async function takeFrameInto(parent: HTMLElement): Promise<HTMLIFrameElement> {
  const move: unknown = Reflect.get(parent, "moveBefore");
  if (!ready.length || typeof move !== "function") return createFrame(parent);
  const frame = await takeFrame();
  move.call(parent, frame, null);
  return frame;
}

/** A new frame in the page. It must not be moved, since most browsers would reload it. */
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
  // Some web views run no listeners in a sandboxed frame, not even ours, so no tap would reach the engine. There the
  // frame may run scripts, but the policy still forbids those of the book, and `cleanTree` removes refreshes.
  if (sandbox === "allow-same-origin" && !isHeard(frame)) {
    sandbox = "allow-same-origin allow-scripts";
    frame.remove();
    return createFrame(parent);
  }
  // Prevents the default action of links and buttons, since the engine decides what a tap does.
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
