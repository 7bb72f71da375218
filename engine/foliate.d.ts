// What the engine uses of the parser library, which ships without types.

declare module "foliate-js/epubcfi.js" {
  type Parts = unknown[];
  type Parsed = Parts | { parent: Parts; start: Parts; end: Parts };
  export function parse(cfi: string): Parsed;
  export function toRange(doc: Document, parts: Parsed): Range;
  export function joinIndir(...cfis: string[]): string;
  export const fake: { fromIndex(index: number): string };
}
