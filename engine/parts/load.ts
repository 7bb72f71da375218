// Loads large parts that only some books need. Each module in this folder becomes a separate script with its own copy
// of everything it imports, so parts can't share state through module variables.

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
    // The server may have been unreachable, so the next call tries again.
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
