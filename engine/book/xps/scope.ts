// The context of an element: the file to which its paths are relative, and the named resources that it can use.

import { resolvePath } from "../links";
import type { EmbeddedFont } from "../paged/embeddedFont";
import { attribute, child, children, matrixIn, prefixed, readXml } from "../paged/xml";
import type { Archive } from "../zip";

interface Package {
  archive: Archive;
  fonts(address: string): EmbeddedFont;
}

export interface Property {
  /** The value of a property in attribute syntax. */
  text?: string;
  element?: Element;
  scope: Scope;
}

export class Scope {
  readonly #resources = new Map<string, Property>();

  constructor(
    readonly files: Package,
    readonly base: string,
    readonly outer?: Scope,
  ) {}

  /** The scope inside a page or canvas. */
  async inside(element: Element): Promise<Scope> {
    const own = child(element, `${element.localName}.Resources`, "ResourceDictionary");
    if (!own) return this;
    const source = attribute(own, "Source");
    const inner = new Scope(this.files, this.base, this);
    const home = source ? new Scope(this.files, this.path(source), inner) : inner;
    for (const resource of children(source ? await readXml(this.files.archive, home.base) : own))
      inner.#resources.set(prefixed(resource, "Key") ?? "", { element: resource, scope: home });
    return inner;
  }

  path(address: string): string {
    return resolvePath(this.base, address).path;
  }

  /** A property is an attribute, a reference to a named resource, or a child element. */
  property(owner: Element, name: string): Property | undefined {
    const text = attribute(owner, name);
    const key = text?.match(/^\{StaticResource\s+(.*?)\s*\}/)?.[1];
    if (key) return this.resource(key);
    const element = child(owner, `${owner.localName}.${name}`)?.firstElementChild ?? undefined;
    return text || element ? { text, element, scope: this } : undefined;
  }

  resource(key: string): Property | undefined {
    return this.#resources.get(key) ?? this.outer?.resource(key);
  }

  matrix(owner: Element, name: string): DOMMatrix {
    const found = this.property(owner, name);
    return matrixIn(found?.text ?? attribute(found?.element, "Matrix"));
  }
}

/** The visible children of a page or canvas. Of alternative versions, the fallback is used. */
export function visualsIn(parent: Element | undefined): Element[] {
  return children(parent).flatMap((element) => {
    if (element.localName === "AlternateContent") return visualsIn(child(element, "Fallback"));
    return ["Canvas", "Path", "Glyphs"].includes(element.localName) ? element : [];
  });
}
