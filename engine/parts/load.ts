// Large parts that only some books need. Each lies beside the page as a script of its own.

interface Parts {
  code: typeof import("./code");
  toSimplified: typeof import("./toSimplified");
  toTraditional: typeof import("./toTraditional");
}

declare global {
  interface Window {
    /** Where a part's script leaves its exports. */
    pavrikPart?: unknown;
  }
}

const loaded = new Map<keyof Parts, Promise<unknown>>();

export function loadPart<Name extends keyof Parts>(name: Name): Promise<Parts[Name]> {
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
