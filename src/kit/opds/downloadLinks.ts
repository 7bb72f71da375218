// Finds the download links of a catalogue entry, and the format of each.

import { type SupportedFormat, supportedFormats } from "../library/supportedFormats";

export interface OPDSLink {
  /**
   * Absolute if it comes from a parsed feed, where it is resolved against the feed's final URL;
   * one that cannot be resolved stays as the catalogue wrote it.
   */
  href: string;
  type: string;
  rel: string;
  /** What the catalogue calls it; often empty. */
  title: string;
}

export const OPDS_RELATION = "http://opds-spec.org/";
/**
 * The empty kind stands for the plain acquisition relation. Links are compared with the whole
 * text, so a relation such as "/subscribe" is no acquisition.
 */
const OPDS_ACQUISITION_RELS = ["", "/open-access", "/buy", "/borrow", "/sample"].map(
  (kind) => `${OPDS_RELATION}acquisition${kind}`,
);

/** "htm" and "djv" are other extensions of two formats. */
const typesOfFormats: Record<Exclude<SupportedFormat, "htm" | "djv">, readonly string[]> = {
  epub: ["application/epub+zip", "application/epub"],
  pdf: ["application/pdf", "application/x-pdf"],
  txt: ["text/plain"],
  mobi: ["application/x-mobipocket-ebook"],
  azw: ["application/vnd.amazon.ebook"],
  azw3: ["application/x-mobi8-ebook", "application/vnd.amazon.mobi8-ebook"],
  html: ["text/html"],
  xml: ["application/xml", "text/xml"],
  xhtml: ["application/xhtml+xml"],
  mhtml: ["application/x-mimearchive", "message/rfc822"],
  docx: ["application/vnd.openxmlformats-officedocument.wordprocessingml.document"],
  doc: ["application/msword"],
  rtf: ["application/rtf", "text/rtf"],
  md: ["text/markdown", "text/x-markdown"],
  fb2: ["application/fb2+zip", "application/fb2", "application/x-fb2"],
  chm: ["application/vnd.ms-htmlhelp", "application/x-chm", "application/vnd.ms-htmlhelpfile"],
  cbz: ["application/x-cbz", "application/vnd.comicbook+zip"],
  cbt: ["application/x-cbt", "application/vnd.comicbook+tar"],
  cbr: ["application/x-cbr", "application/vnd.comicbook-rar"],
  cb7: ["application/x-cb7", "application/vnd.comicbook+7z"],
  pptx: ["application/vnd.openxmlformats-officedocument.presentationml.presentation"],
  ppt: ["application/vnd.ms-powerpoint"],
  oxps: ["application/oxps"],
  xps: ["application/vnd.ms-xpsdocument"],
  djvu: ["image/vnd.djvu"],
  ofd: ["application/ofd", "application/x-ofd"],
};

export const isAcquisition = ({ rel }: OPDSLink): boolean => OPDS_ACQUISITION_RELS.includes(rel);

/**
 * The type decides first, but only if it equals a listed one exactly. With parameters, as in
 * "application/epub+zip; charset=utf-8", it matches nothing, and what follows the last dot of the
 * address counts: "b.EPUB" gives "epub". The result can thus be any text, not only a supported
 * format.
 */
export function getLinkFormat({ type, href }: OPDSLink): string {
  const known = Object.entries(typesOfFormats).find(([, types]) => types.includes(type));
  return known?.[0] ?? href.slice(href.lastIndexOf(".") + 1).toLowerCase();
}

/** The format, with the link's title where several links have the same one. */
export function getLinkName(link: OPDSLink, links: readonly OPDSLink[]): string {
  const format = getLinkFormat(link);
  const name = format.toUpperCase();
  // `links` has to contain the link itself, so a count of one means that no other link shares the
  // format. With two PDF links, the title "Large print" becomes "PDF (Large print)", while "PDF
  // for phones" already names the format and stays as it is.
  if (!link.title || links.filter((other) => getLinkFormat(other) === format).length < 2) return name;
  return link.title.toLowerCase().includes(format) ? link.title : `${name} (${link.title})`;
}

/**
 * Keeps the order of the entry's links. The check against the supported formats also drops the odd
 * texts that `getLinkFormat` makes of addresses without an extension.
 */
export function getDownloadLinks({ links }: { links: readonly OPDSLink[] }): OPDSLink[] {
  return links.filter(
    (link) => isAcquisition(link) && supportedFormats.some((format) => format === getLinkFormat(link)),
  );
}
