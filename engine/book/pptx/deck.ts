// The files of a presentation, and what a slide inherits from its layout, master and theme.

import { cached } from "../paged/cached";
import {
  child,
  descendants,
  type Maybe,
  prefixed,
  type Relation,
  readXml,
  relationsOf,
  targetOf,
} from "../paged/xml";
import type { Fill } from "../slides/slide";
import type { Archive } from "../zip";

export interface Part {
  root: Element;
  relations: Map<string, Relation>;
}

/** What all drawing on a slide depends on. */
export interface Setting {
  deck: Deck;
  number: number;
  presentation: Maybe;
  layout: Maybe;
  master: Maybe;
  /** The colours, fonts and formats of the theme. */
  theme: Maybe;
  /** The mapping of "text" and "background" to colours of the theme. */
  colorMap: Maybe;
  tableStyles: Maybe;
  background?: Fill;
  /** The target of a link. */
  hrefOf(link: Maybe): string | undefined;
}

export class Deck {
  readonly #relations = new WeakMap<Document, Map<string, Relation>>();

  constructor(readonly archive: Archive) {}

  async read(path: string | undefined): Promise<Part | undefined> {
    const root = path && (await readXml(this.archive, path));
    if (!root) return undefined;
    // Newer features come with a fallback for older programs, such as a picture of a formula. The fallback is used.
    for (const forms of descendants(root, "AlternateContent").reverse())
      forms.replaceWith(...((child(forms, "Fallback") ?? child(forms, "Choice"))?.childNodes ?? []));
    const relations = await relationsOf(this.archive, path);
    this.#relations.set(root.ownerDocument, relations);
    return { root, relations };
  }

  readonly #kept = cached((path: string | undefined) => this.read(path));

  /** A cached file that many slides use, by its relationship type. */
  shared(from: Part | undefined, type: string): Promise<Part | undefined> {
    return this.#kept(from && targetOf(from.relations, type));
  }

  relationsOf(element: Maybe): Map<string, Relation> {
    return (element && this.#relations.get(element.ownerDocument)) ?? new Map();
  }

  /** The path or URL to which an attribute such as "r:id" refers. */
  target(element: Maybe, name: string): string | undefined {
    return this.relationsOf(element).get(prefixed(element, name) ?? "")?.target;
  }
}

/** The first result, searching from the nearest source to the farthest. */
export function inherited<T>(sources: Maybe[], ask: (source: Element) => T | undefined): T | undefined {
  for (const source of sources) {
    const answer = source ? ask(source) : undefined;
    if (answer !== undefined) return answer;
  }
  return undefined;
}
