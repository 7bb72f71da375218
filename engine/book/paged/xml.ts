// Helpers for the XML of zipped documents. Only local names are compared, since each version
// of a format has its own namespaces.

import { resolvePath } from "../links";
import { parseXml } from "../markup";
import type { Archive } from "../zip";

export type Maybe = Element | null | undefined;

/** A parsed tree takes many times as much memory as its text. */
const largestXml = 40_000_000;

export async function readXml(archive: Archive, path: string): Promise<Element | undefined> {
  const text = archive.size(path) > largestXml ? null : await archive.readText(path);
  return text ? parseXml(text, "application/xml").documentElement : undefined;
}

/** All child elements, or those with this name. */
export function children(parent: Maybe, name?: string): Element[] {
  const found: Element[] = [];
  for (let at = parent?.firstElementChild; at; at = at.nextElementSibling) {
    if (!name || at.localName === name) found.push(at);
  }
  return found;
}

/** The first descendant along a path of element names. */
export function child(parent: Maybe, ...names: string[]): Element | undefined {
  let at = parent;
  for (const name of names) {
    at = at?.firstElementChild;
    while (at && at.localName !== name) at = at.nextElementSibling;
  }
  return at ?? undefined;
}

export function descendants(parent: Maybe, name: string): Element[] {
  return parent ? [...parent.getElementsByTagNameNS("*", name)] : [];
}

export function attribute(element: Maybe, name: string): string | undefined {
  return element?.getAttribute(name) ?? undefined;
}

/** An attribute with any prefix. */
export function prefixed(element: Maybe, name: string): string | undefined {
  return [...(element?.attributes ?? [])].find(({ prefix, localName }) => prefix && localName === name)
    ?.value;
}

export function numeric(element: Maybe, name: string): number | undefined {
  const value = Number.parseFloat(attribute(element, name) ?? "");
  return Number.isFinite(value) ? value : undefined;
}

export function flag(element: Maybe, name: string): boolean | undefined {
  const value = attribute(element, name);
  return value === undefined ? undefined : /^(1|true|on)$/i.test(value);
}

export function textOf(element: Maybe): string {
  return element?.textContent?.trim() ?? "";
}

export function numbersIn(text = ""): number[] {
  return text.match(/[+-]?(\d+\.?\d*|\.\d+)(e[+-]?\d+)?/gi)?.map(Number) ?? [];
}

export function matrixIn(text: string | undefined): DOMMatrix {
  const values = numbersIn(text);
  return values.length === 6 ? new DOMMatrix(values) : new DOMMatrix();
}

export interface Relation {
  /** The last part of the relationship type, such as "slideLayout". */
  type: string;
  /** A path in the archive, or an external URL. */
  target: string;
}

/** The relationships of a file in an Office or XPS package, by ID. The path "" stands for the package itself. */
export async function relationsOf(archive: Archive, path: string): Promise<Map<string, Relation>> {
  const list = await readXml(archive, path.replace(/[^/]*$/, "_rels/$&.rels"));
  return new Map(
    children(list, "Relationship").map((each) => {
      const target = attribute(each, "Target") ?? "";
      const isOutside = attribute(each, "TargetMode") === "External";
      return [
        attribute(each, "Id") ?? "",
        {
          type: attribute(each, "Type")?.replace(/.*\//, "") ?? "",
          target: isOutside ? target : resolvePath(path, target).path,
        },
      ];
    }),
  );
}

export function targetOf(relations: Map<string, Relation>, type: string): string | undefined {
  return [...relations.values()].find((relation) => relation.type === type)?.target;
}
