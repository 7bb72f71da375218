// One document of an OFD file: its resources by ID, and the content of each page.

import { resolvePath } from "../links";
import { cached } from "../paged/cached";
import type { Box } from "../paged/elements";
import { embeddedFont } from "../paged/embeddedFont";
import {
  attribute,
  child,
  children,
  descendants,
  type Maybe,
  matrixIn,
  numbersIn,
  readXml,
  textOf,
} from "../paged/xml";
import type { Archive } from "../zip";

export interface Page {
  document: OfdDocument;
  id: string;
  box: Box;
  /**
   * From the bottom layer to the top one: those of templates, the page's own, and the appearance of its annotations.
   */
  layers: Element[];
}

/**
 * Each body in the main file names the root of one document. Bodies whose root can't be read are
 * left out, so the list may be empty.
 */
export async function documentsIn(archive: Archive): Promise<OfdDocument[]> {
  const entry = archive.names.find((name) => /(^|\/)OFD\.xml$/i.test(name)) ?? "";
  const documents: OfdDocument[] = [];
  for (const body of children(await readXml(archive, entry), "DocBody")) {
    const path = locate(archive, entry, textOf(child(body, "DocRoot")));
    const root = await readXml(archive, path);
    if (root) documents.push(new OfdDocument(archive, path, root, body));
  }
  return documents;
}

/** Programs resolve relative paths differently, so the first file that exists is used. */
export function locate(archive: Archive, base: string, address: string): string {
  const plain = address.replace(/\\/g, "/");
  // The leading slash makes the last search compare whole names: "Res.xml" becomes "/res.xml",
  // which doesn't match "PublicRes.xml".
  const name = `/${plain.replace(/^[./]+/, "")}`.toLowerCase();
  // The address is tried from the referring file, then from the root of the archive. Files of size
  // 0 are passed over. If both fail, any path with the same ending is taken, regardless of case.
  const told = [base, ""].map((from) => resolvePath(from, plain).path).find((path) => archive.size(path));
  return told ?? archive.names.find((path) => path.toLowerCase().endsWith(name)) ?? "";
}

export class OfdDocument {
  readonly pages: Element[];
  readonly #common: Maybe;
  /**
   * Shared by all pages and filled as they are read. A later resource with the same ID replaces
   * the earlier one. The base is kept because file addresses are relative to the list that
   * contains them.
   */
  readonly #resources = new Map<string, { element: Element; base: string }>();

  constructor(
    readonly archive: Archive,
    readonly path: string,
    readonly root: Element,
    readonly body: Element,
  ) {
    this.pages = children(child(root, "Pages"), "Page");
    this.#common = child(root, "CommonData");
  }

  /** An XML file to which another one refers. */
  async read(address = "", base = this.path): Promise<{ root?: Element; path: string }> {
    const path = address && locate(this.archive, base, address);
    return { root: await readXml(this.archive, path), path };
  }

  /** The same with a cache, for lists that every page uses. */
  readonly list = cached((address: string) => this.read(address));

  readonly #learnResources = cached(async (path: string) => {
    const root = await readXml(this.archive, path);
    // Without a base location, "." is resolved against the path of the list itself. The final
    // slash marks the result as a folder for later lookups.
    const base = `${resolvePath(path, attribute(root, "BaseLoc") || ".").path}/`;
    // Resources lie two levels down, inside groups by type, so the groups are flattened.
    for (const element of children(root).flatMap((group) => children(group)))
      this.#resources.set(attribute(element, "ID") ?? "", { element, base });
  });

  async #learn(owner: Maybe, base: string): Promise<void> {
    // The lists are awaited one by one, so that the last one in document order wins if an ID
    // occurs twice.
    for (const list of children(owner).filter(({ localName }) => localName.endsWith("Res")))
      await this.#learnResources(locate(this.archive, base, textOf(list)));
  }

  /** The resource with the ID in this attribute. */
  resource(owner: Maybe, name: string): Element | undefined {
    // This reads only what has been learned so far, so the page that uses the resource must have
    // been loaded by page() before.
    return this.#resources.get(attribute(owner, name) ?? "")?.element;
  }

  /** The path of a font's or picture's file; empty if there is none. */
  fileOf(resource: Maybe): string {
    const address = textOf(child(resource, "FontFile") ?? child(resource, "MediaFile"));
    const base = this.#resources.get(attribute(resource, "ID") ?? "")?.base ?? "";
    return address && locate(this.archive, base, address);
  }

  readonly font = cached((resource: Maybe) => {
    const path = this.fileOf(resource);
    return path ? embeddedFont(() => this.archive.read(path)) : undefined;
  });

  async page(entry: Element): Promise<Page> {
    // Common resources come first, so that those of the page and its templates can replace them.
    await this.#learn(this.#common, this.path);
    const id = attribute(entry, "ID") ?? "";
    const own = await this.#content(entry);
    const below: Maybe[] = [];
    const above: Maybe[] = [];
    for (const use of children(own, "Template")) {
      const template = children(this.#common, "TemplatePage").find(
        (each) => attribute(each, "ID") === attribute(use, "TemplateID"),
      );
      // The order given where the template is used outranks that of the template itself. Anything
      // but "Foreground" puts it below the page.
      const order = attribute(use, "ZOrder") ?? attribute(template, "ZOrder");
      (order === "Foreground" ? above : below).push(await this.#content(template));
    }
    const areas = [own, ...below].map((page) => child(page, "Area"));
    // The first area with a width counts: the page's own, then those of the templates below it,
    // then the document's. Foreground templates have no say.
    const box = [...areas, child(this.#common, "PageArea")]
      .map((area) => boxIn(textOf(child(area, "PhysicalBox"))))
      .find(({ width }) => width > 0);
    // Layers without a known type rank 0, between background and foreground. The sort is stable
    // and works within each page or template, so a template's foreground layer still lies below
    // the page's own layers.
    const rank = (layer: Element) => ({ Background: -1, Foreground: 1 })[attribute(layer, "Type") ?? ""] ?? 0;
    const layers = [...below, own, ...above].flatMap((page) =>
      children(child(page, "Content")).sort((a, b) => rank(a) - rank(b)),
    );
    // Annotations are added last because later layers are drawn on top.
    layers.push(...(await this.#annotations(id)));
    return { document: this, id, box: box ?? boxIn("0 0 210 297"), layers };
  }

  async #content(entry: Maybe): Promise<Maybe> {
    const { root, path } = await this.read(attribute(entry, "BaseLoc"));
    // The resources that a page or template brings along must be known before its objects are
    // drawn, since resource() can't load them itself.
    await this.#learn(root, path);
    return root;
  }

  async #annotations(page: string): Promise<Element[]> {
    const { root, path } = await this.list(textOf(child(this.root, "Annotations")));
    const looks: Element[] = [];
    for (const entry of children(root).filter((each) => attribute(each, "PageID") === page)) {
      // The address is relative to the list of annotations, not to the document, hence its path as
      // the base.
      const file = await this.read(textOf(child(entry, "FileLoc")), path);
      // Notes are visible by default; only an explicit "false" hides them.
      const shown = children(file.root).filter((note) => attribute(note, "Visible") !== "false");
      looks.push(...shown.flatMap((note) => descendants(note, "Appearance")));
    }
    return looks;
  }

  /** The children of a layer, block or composite object. */
  partsOf(element: Element): Element[] {
    const isComposite = element.localName === "CompositeObject";
    // A composite object has no parts of its own: they are in the resource to which it refers. If
    // that is unknown, there are no parts.
    const holder = isComposite ? child(this.resource(element, "ResourceID"), "Content") : element;
    return children(holder).filter(({ localName }) => /Object$|^PageBlock$/.test(localName));
  }
}

export function boxIn(text: string | undefined): Box {
  // Missing numbers become 0, so an absent box has no width, which page() uses to pass over it.
  const [x = 0, y = 0, width = 0, height = 0] = numbersIn(text);
  return { x, y, width, height };
}

/** Transforms an object's coordinates to those of its parent. */
export function matrixOf(object: Maybe): DOMMatrix {
  const { x, y } = boxIn(attribute(object, "Boundary"));
  // A point first goes through the object's own matrix and is then moved to its boundary. With a
  // scale of 2 and a boundary at 10, 20, the point 3, 4 becomes 6, 8 and then 16, 28.
  return new DOMMatrix().translate(x, y).multiply(matrixIn(attribute(object, "CTM")));
}
