// Loads a chapter's pictures, style sheets and fonts and gives them local URLs that the content
// frame may use. Each file is read once.

import { imageSize } from "../../src/kit/text/pictureHeader";
import type { Book } from "../book/book";
import { decodeMarkup } from "../book/encoding";
import { isOutside, resolvePath } from "../book/links";
import { pictureType } from "../book/pictureType";
import { cachePromise } from "../cachePromise";
import { type FileInSheet, parseSheet, type Sheet } from "./bookCss";
import { type Size, sizeMark } from "./imageSize";

interface Picture {
  url: string;
  size: Size | null;
}

const xlink = "http://www.w3.org/1999/xlink";

const keptPictures = 12;

export class Resources {
  readonly #pictures = new Map<string, Promise<Picture | null>>();
  readonly #sheets = new Map<string, Promise<Sheet>>();
  readonly #urls: string[] = [];
  /** Paths of the pictures on fixed pages, the most recently used last. */
  readonly #recent = new Set<string>();

  constructor(readonly book: Book) {}

  close(): void {
    for (const url of this.#urls) URL.revokeObjectURL(url);
    this.#pictures.clear();
    this.#sheets.clear();
  }

  /** Sets the local URLs and the sizes of the pictures in a tree that is not displayed yet. */
  async fillPictures(root: DocumentFragment, base: string): Promise<void> {
    for (const element of root.querySelectorAll(
      '[style*="url(" i],[style*="break-"],[style*="-epub-"],[style*=fixed],[style*=sticky],[style*=clamp],[style*=visibility],[style*=margin],[style*=line-height]',
    )) {
      const { parts } = parseSheet(element.getAttribute("style") ?? "", base);
      element.setAttribute("style", await this.#textOf(parts, () => true));
    }
    const waiting: Promise<void>[] = [];
    for (const element of root.querySelectorAll("img, image, input[type=image]")) {
      const source =
        element.getAttribute("src") ?? element.getAttribute("href") ?? element.getAttributeNS(xlink, "href");
      if (!source || source.startsWith("data:image/")) continue;
      waiting.push(this.#fill(element, base, source));
    }
    await Promise.all(waiting);
    if (this.book.pageCount) this.#letGo(waiting.length + keptPictures);
  }

  /**
   * A book of fixed pages may consist of large pictures, so those not used recently are
   * released and loaded again on demand.
   */
  #letGo(kept: number): void {
    for (const path of [...this.#recent].slice(0, -kept)) {
      void this.#pictures.get(path)?.then((old) => old && URL.revokeObjectURL(old.url));
      this.#pictures.delete(path);
      this.#recent.delete(path);
    }
  }

  async #fill(element: Element, base: string, source: string): Promise<void> {
    const { path } = resolvePath(base, source);
    this.#recent.delete(path);
    this.#recent.add(path);
    const picture = isOutside(source) ? null : await this.picture(path);
    if (element.localName === "image") {
      element.removeAttributeNS(xlink, "href");
      element.setAttribute("href", picture?.url ?? "");
      return;
    }
    if (!picture) {
      element.removeAttribute("src");
      return;
    }
    element.setAttribute("src", picture.url);
    setSize(element, picture.size);
  }

  picture(path: string): Promise<Picture | null> {
    return this.#pictures.get(path) ?? cachePromise(this.#pictures, path, this.#loadPicture(path));
  }

  async #loadPicture(path: string): Promise<Picture | null> {
    if (this.book.resourceBytes) {
      const bytes = await this.book.resourceBytes(path);
      return bytes && { url: this.#address(blobOf(bytes, path)), size: imageSize(bytes) };
    }
    const blob = await this.book.resource(path);
    if (!blob) return null;
    const head = new Uint8Array(await blob.slice(0, 65_536).arrayBuffer());
    return { url: this.#address(blob), size: imageSize(head) };
  }

  #address(blob: Blob): string {
    const url = URL.createObjectURL(blob);
    this.#urls.push(url);
    return url;
  }

  /**
   * The chapter's style sheets in order, each as one text. `wants` decides which of the files they refer to are loaded.
   */
  sheets(doc: Document, base: string, wants: (file: FileInSheet) => boolean): Promise<string[]> {
    const own = [...doc.querySelectorAll("link, style")].flatMap((element): Sheet[] => {
      if (element.localName === "style")
        return [forMedia(parseSheet(element.textContent ?? "", base), element)];
      const rel = element.getAttribute("rel")?.toLowerCase() ?? "";
      const href = element.getAttribute("href");
      if (!href || isOutside(href) || !rel.includes("stylesheet") || rel.includes("alternate")) return [];
      const imports = [{ path: resolvePath(base, href).path, media: element.getAttribute("media") ?? "" }];
      return [{ imports, namespaces: [], parts: [] }];
    });
    return Promise.all(
      own.map(async (sheet) => {
        const whole = await this.#withImports(sheet, new Set());
        return this.#textOf([...whole.namespaces, ...whole.parts], wants);
      }),
    );
  }

  /** Includes each file once, since style sheets may import each other in a circle. */
  async #withImports(sheet: Sheet, seen: Set<string>): Promise<Omit<Sheet, "imports">> {
    let { namespaces } = sheet;
    let parts: Sheet["parts"] = [];
    for (const { path, media } of sheet.imports) {
      if (seen.has(path)) continue;
      seen.add(path);
      const inner = await this.#withImports(await this.#sheet(path), seen);
      namespaces = namespaces.concat(inner.namespaces);
      parts = parts.concat(inMedia(inner.parts, media), "\n");
    }
    return { namespaces, parts: parts.concat(sheet.parts) };
  }

  #sheet(path: string): Promise<Sheet> {
    const read = async () => {
      const bytes = await this.#bytesOf(path);
      return parseSheet(bytes ? decodeMarkup(bytes) : "", path);
    };
    return this.#sheets.get(path) ?? cachePromise(this.#sheets, path, read());
  }

  async #bytesOf(path: string): Promise<Uint8Array | null> {
    if (this.book.resourceBytes) return this.book.resourceBytes(path);
    const blob = await this.book.resource(path);
    return blob && new Uint8Array(await blob.arrayBuffer());
  }

  async #textOf(parts: Sheet["parts"], wants: (file: FileInSheet) => boolean): Promise<string> {
    const texts = parts.map(async (part) => {
      if (typeof part === "string") return part;
      const file = part.path && wants(part) ? await this.picture(part.path) : null;
      if (file) return `url("${file.url}")`;
      return part.isFont ? 'url("")' : "none";
    });
    return (await Promise.all(texts)).join("");
  }
}

function inMedia(parts: Sheet["parts"], media: string | null): Sheet["parts"] {
  return media && media !== "all" ? [`@media ${media}{`, ...parts, "}"] : parts;
}

function forMedia(sheet: Sheet, element: Element): Sheet {
  return { ...sheet, parts: inMedia(sheet.parts, element.getAttribute("media")) };
}

/** Browsers recognise pictures and fonts by their content, but an SVG needs its MIME type. */
function blobOf(bytes: Uint8Array, path: string): Blob {
  const type = pictureType(bytes) || (/\.svg$/i.test(path) ? "image/svg+xml" : "");
  const { buffer, byteOffset, length } = bytes;
  return new Blob(
    [buffer instanceof ArrayBuffer ? new Uint8Array(buffer, byteOffset, length) : bytes.slice()],
    { type },
  );
}

/** Reserves a picture's space before it is loaded, whatever the book's style sheets say about its size. */
function setSize(element: Element, size: Size | null): void {
  if (!size?.width || !size.height) return;
  const { width, height } = size;
  const own = `contain:size;contain-intrinsic-size:${width}px ${height}px;aspect-ratio:auto ${width}/${height}`;
  element.setAttribute("style", `${own};${element.getAttribute("style") ?? ""}`);
  element.setAttribute(sizeMark, `${width} ${height}`);
}
