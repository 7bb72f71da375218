// Large parts that only some books need. Each module of this folder lies beside the page as a script of its
// own, with its own copy of all that it imports: what must be one thing can't live in a module's variable.

export interface Parts {
  chm: typeof import("./chm");
  word: typeof import("./word");
  code: typeof import("./code");
  djvu: typeof import("./djvu");
  ofd: typeof import("./ofd");
  ppt: typeof import("./ppt");
  pptx: typeof import("./pptx");
  xps: typeof import("./xps");
  comic: typeof import("./comic");
  pdf: typeof import("./pdf");
  toSimplified: typeof import("./toSimplified");
  toTraditional: typeof import("./toTraditional");
}

declare global {
  interface Window {
    /** Where a part's script leaves its exports. */
    pavrikPart?: unknown;
    pavrikParts?: Map<keyof Parts, Promise<unknown>>;
  }
}

export function loadPart<Name extends keyof Parts>(name: Name): Promise<Parts[Name]> {
  window.pavrikParts ??= new Map();
  const loaded = window.pavrikParts;
  let part = loaded.get(name);
  if (!part) {
    part = addScript(name);
    loaded.set(name, part);
    // A second try is worth it: the server may have been away.
    part.catch(() => loaded.delete(name));
  }
  return part as Promise<Parts[Name]>;
}

function addScript(name: string): Promise<unknown> {
  const script = document.createElement("script");
  script.src = new URL(`parts/${name}.js`, location.href).href;
  return new Promise((resolve, reject) => {
    script.addEventListener("load", () => resolve(window.pavrikPart));
    script.addEventListener("error", () => reject(new Error(`The part ${name} can't be loaded`)));
    document.head.append(script);
  });
}
