// The files of a presentation, and what a slide takes from the layout, master and theme behind it.

import { once } from "../paged/once";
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

/** What holds for all that is drawn on one slide. */
export interface Setting {
  deck: Deck;
  number: number;
  presentation: Maybe;
  layout: Maybe;
  master: Maybe;
  /** Its colours, fonts and formats. */
  theme: Maybe;
  /** Which of the theme's colours are meant by "text" and "background". */
  colorMap: Maybe;
  tableStyles: Maybe;
  background?: Fill;
  /** Where a link leads. */
  hrefOf(link: Maybe): string | undefined;
}

export class Deck {
  readonly #relations = new WeakMap<Document, Map<string, Relation>>();

  constructor(readonly archive: Archive) {}

  async read(path: string | undefined): Promise<Part | undefined> {
    const root = path && (await readXml(this.archive, path));
    if (!root) return undefined;
    // What newer programs add comes with a stand-in for older ones, such as a picture of a formula.
    for (const forms of descendants(root, "AlternateContent").reverse())
      forms.replaceWith(...((child(forms, "Fallback") ?? child(forms, "Choice"))?.childNodes ?? []));
    const relations = await relationsOf(this.archive, path);
    this.#relations.set(root.ownerDocument, relations);
    return { root, relations };
  }

  readonly #kept = once((path: string | undefined) => this.read(path));

  /** A file that many slides use, by the kind of relation to it. */
  shared(from: Part | undefined, type: string): Promise<Part | undefined> {
    return this.#kept(from && targetOf(from.relations, type));
  }

  relationsOf(element: Maybe): Map<string, Relation> {
    return (element && this.#relations.get(element.ownerDocument)) ?? new Map();
  }

  /** The file or address that an attribute such as "r:id" points to. */
  target(element: Maybe, name: string): string | undefined {
    return this.relationsOf(element).get(prefixed(element, name) ?? "")?.target;
  }
}

/** The first answer, asking from the nearest source to the farthest. */
export function inherited<T>(sources: Maybe[], ask: (source: Element) => T | undefined): T | undefined {
  for (const source of sources) {
    const answer = source ? ask(source) : undefined;
    if (answer !== undefined) return answer;
  }
  return undefined;
}
