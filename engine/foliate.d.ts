// What the engine uses of the parser library, which ships without types.

declare module "foliate-js/epubcfi.js" {
  type Parts = unknown[];
  type Parsed = Parts | { parent: Parts; start: Parts; end: Parts };
  export function parse(cfi: string): Parsed;
  export function toRange(doc: Document, parts: Parsed): Range;
  export function joinIndir(...cfis: string[]): string;
  export const fake: { fromIndex(index: number): string };
}

declare module "foliate-js/epub.js" {
  /** A text, or one text a language. */
  type Localized = string | Record<string, string>;
  type Contributor = Localized | { name?: Localized };
  type Many<T> = T | T[];

  interface TocItem {
    label?: string;
    href?: string | null;
    subitems?: TocItem[] | null;
  }

  interface ManifestItem {
    id: string;
    href: string;
    mediaType: string;
    properties?: string[];
  }

  interface ParsedSection {
    id: string;
    size: number;
    cfi: string;
    linear?: string | null;
    pageSpread?: "left" | "right" | "center";
  }

  export class EPUB {
    constructor(loader: {
      loadText(name: string): string | null | Promise<string | null>;
      loadBlob(name: string): Blob | Promise<Blob>;
      getSize(name: string): number;
    });
    parser: { parseFromString(text: string, type: DOMParserSupportedType): Document };
    init(): Promise<EPUB>;
    sections: ParsedSection[];
    toc?: TocItem[] | null;
    dir?: string | null;
    rendition?: { layout?: string; spread?: string };
    resources: {
      opf: Document;
      manifest: ManifestItem[];
      cover?: ManifestItem;
      spine: { properties?: string[] }[];
      /** Of the spine's entries. */
      cfis: string[];
    };
    metadata: {
      title?: Localized;
      author?: Many<Contributor>;
      description?: string;
      publisher?: Many<Contributor>;
      published?: string;
      modified?: string;
      identifier?: string;
      altIdentifier?: Many<string | { scheme?: string; value?: string }>;
      language?: Many<string>;
      subject?: Many<Contributor>;
      rights?: string;
    };
  }
}
