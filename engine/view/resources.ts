// What a chapter needs beside its text: pictures, style sheets and fonts, as local addresses that the
// content frame may load. Files are read once a book.

import type { Book } from "../book/book";
import { decodeMarkup } from "../book/encoding";
import { isOutside, resolvePath } from "../book/links";
import { imageSize, type Size } from "./imageSize";

interface Picture {
  url: string;
  size: Size | null;
}

const xlink = "http://www.w3.org/1999/xlink";

const keptPictures = 12;

export class Resources {
  readonly #pictures = new Map<string, Promise<Picture | null>>();
  readonly #sheets = new Map<string, Promise<string>>();
  readonly #urls: string[] = [];
  /** Paths of the pictures in fixed pages, the one last used at the end. */
  readonly #recent = new Set<string>();

  constructor(readonly book: Book) {}

  close(): void {
    for (const url of this.#urls) URL.revokeObjectURL(url);
    this.#pictures.clear();
    this.#sheets.clear();
  }

  /** Points the pictures of a tree, not yet shown, at local addresses and gives them their sizes. */
  async fillPictures(root: DocumentFragment, base: string): Promise<void> {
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

  /** A book of pages may be nothing but large pictures: those far behind are read again when they are needed. */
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
    let picture = this.#pictures.get(path);
    if (!picture) {
      picture = this.#loadPicture(path);
      this.#pictures.set(path, picture);
    }
    return picture;
  }

  async #loadPicture(path: string): Promise<Picture | null> {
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

  /** The chapter's own sheets, in order, each as one text. */
  async sheets(doc: Document, base: string): Promise<string[]> {
    const found: Promise<string>[] = [];
    for (const element of doc.querySelectorAll("link, style")) {
      const media = element.getAttribute("media");
      if (element.localName === "style") {
        found.push(this.#fitSheet(element.textContent ?? "", base, []).then((css) => forMedia(css, media)));
        continue;
      }
      const rel = element.getAttribute("rel")?.toLowerCase() ?? "";
      const href = element.getAttribute("href");
      if (!href || isOutside(href) || !rel.includes("stylesheet") || rel.includes("alternate")) continue;
      found.push(this.#sheet(resolvePath(base, href).path, []).then((css) => forMedia(css, media)));
    }
    return Promise.all(found);
  }

  #sheet(path: string, importedBy: string[]): Promise<string> {
    if (importedBy.includes(path)) return Promise.resolve("");
    let sheet = this.#sheets.get(path);
    if (!sheet) {
      sheet = this.#loadSheet(path, importedBy);
      this.#sheets.set(path, sheet);
    }
    return sheet;
  }

  async #loadSheet(path: string, importedBy: string[]): Promise<string> {
    const blob = await this.book.resource(path);
    if (!blob) return "";
    const text = decodeMarkup(new Uint8Array(await blob.arrayBuffer()));
    return this.#fitSheet(text, path, [...importedBy, path]);
  }

  async #fitSheet(css: string, base: string, importedBy: string[]): Promise<string> {
    const imported: Promise<string>[] = [];
    const rest = css
      .replace(/\/\*[\s\S]*?\*\//g, "")
      .replace(/@charset[^;]*;/gi, "")
      .replace(/@import\s+(?:url\()?\s*["']?([^"')\s;]+)["']?\s*\)?([^;]*);?/gi, (_, href: string) => {
        if (!isOutside(href)) imported.push(this.#sheet(resolvePath(base, href).path, importedBy));
        return "";
      });
    const urls = new Map<string, string>();
    const pattern = /url\(\s*(["']?)(.*?)\1\s*\)/gi;
    for (const [, , href = ""] of rest.matchAll(pattern)) {
      if (!href || isOutside(href) || urls.has(href)) continue;
      const picture = await this.picture(resolvePath(base, href).path);
      urls.set(href, picture?.url ?? "");
    }
    const local = rest.replace(pattern, (whole, _quote: string, href: string) => {
      if (href.startsWith("data:")) return whole;
      return `url("${urls.get(href) ?? ""}")`;
    });
    const whole = [...(await Promise.all(imported)), fitToColumns(local)].join("\n");
    // Imported sheets stand in their place now, and these have to come before any rule.
    const namespaces = new Set(whole.match(/@namespace[^;]+;/gi));
    return namespaces.size ? [...namespaces, whole.replace(/@namespace[^;]+;/gi, "")].join("\n") : whole;
  }
}

function forMedia(css: string, media: string | null): string {
  return media && media !== "all" ? `@media ${media}{${css}}` : css;
}

/** Books ask for breaks between printed pages; here the pages are columns. */
function fitToColumns(css: string): string {
  return css
    .replace(/-epub-(?=[a-z-]+\s*:)/gi, "")
    .replace(/page-break-(before|after)\s*:\s*(always|left|right)/gi, "break-$1:column")
    .replace(/(?<!-)break-(before|after)\s*:\s*(page|left|right|recto|verso|always)/gi, "break-$1:column");
}

function setSize(element: Element, size: Size | null): void {
  if (!size?.width || !size.height) return;
  if (element.hasAttribute("width") || element.hasAttribute("height")) {
    const style = element.getAttribute("style") ?? "";
    element.setAttribute("style", `aspect-ratio:auto ${size.width} / ${size.height};${style}`);
    return;
  }
  element.setAttribute("width", String(size.width));
  element.setAttribute("height", String(size.height));
}
