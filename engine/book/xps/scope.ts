// Where an element of a page stands: which file its addresses start from, and which named resources it can use.

import { resolvePath } from "../links";
import type { EmbeddedFont } from "../paged/embeddedFont";
import { attribute, child, children, matrixIn, prefixed, readXml } from "../paged/xml";
import type { Archive } from "../zip";

interface Package {
  archive: Archive;
  fonts(address: string): EmbeddedFont;
}

export interface Property {
  /** Of a property that is written in short, as an attribute. */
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

  /** The scope within a page or a canvas. */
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

  /** A property is an attribute, the name of a resource, or an element of its own. */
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

/** What a page or canvas shows. Of content in several forms, the one for all programs is taken. */
export function visualsIn(parent: Element | undefined): Element[] {
  return children(parent).flatMap((element) => {
    if (element.localName === "AlternateContent") return visualsIn(child(element, "Fallback"));
    return ["Canvas", "Path", "Glyphs"].includes(element.localName) ? element : [];
  });
}
