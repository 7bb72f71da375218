// The files inside a DOCX, and the relationships between them.

import { resolvePath } from "../links";
import { claim } from "../memory";
import type { EmbeddedFont } from "../word/model";
import type { Archive } from "../zip";
import { childrenOf, parseTree, type XmlNode } from "./xml";

export interface Relation {
  /** The last part of the relationship type, such as "image" or "styles". */
  kind: string;
  /** A path in the archive, or an external URL. */
  target: string;
  isOutside: boolean;
}

export interface Part {
  root: XmlNode;
  relations: Map<string | undefined, Relation>;
}

/** An empty part if the file is missing; the path "" stands for the package itself. */
export async function readPart(archive: Archive, path: string): Promise<Part> {
  const read = async (name: string) => {
    claim(archive.size(name) * 2);
    return parseTree((await archive.readText(name)) ?? "");
  };
  const relations: Part["relations"] = new Map();
  for (const { attributes } of (await read(path.replace(/[^/]*$/, "_rels/$&.rels"))).children) {
    const { Id, Type = "", Target = "", TargetMode } = attributes;
    const isOutside = TargetMode === "External" || Target.startsWith("#");
    const target = isOutside ? Target : resolvePath(path, Target.replace(/\\/g, "/")).path;
    relations.set(Id, { kind: Type.slice(Type.lastIndexOf("/") + 1), target, isOutside });
  }
  return { root: await read(path), relations };
}

export function targetsOf({ relations }: Part, kind: string): string[] {
  return [
    ...new Set([...relations.values()].filter((each) => each.kind === kind).map(({ target }) => target)),
  ];
}

export function fontsIn(table: Part): EmbeddedFont[] {
  return childrenOf(table.root, "font").flatMap((font) =>
    font.children
      .filter(({ name }) => name.startsWith("embed"))
      .map(({ name, attributes }) => ({
        family: font.attributes.name ?? "",
        bold: name.includes("Bold"),
        italic: name.includes("Italic"),
        path: table.relations.get(attributes.id)?.target ?? "",
        key: (attributes.fontKey?.match(/[\da-f]{2}/gi) ?? [])
          .map((byte) => Number.parseInt(byte, 16))
          .reverse(),
      })),
  );
}
