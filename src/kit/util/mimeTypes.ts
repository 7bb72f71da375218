// Maps file extensions to MIME types and back. Both look-ups expect lower case.

const types: readonly (readonly [extension: string, type: string])[] = [
  ["json", "application/json"],
  ["jpg", "image/jpg"],
  ["jpeg", "image/jpeg"],
  ["png", "image/png"],
  ["gif", "image/gif"],
  ["bmp", "image/bmp"],
  ["zip", "application/zip"],
  ["epub", "application/epub+zip"],
  ["txt", "text/plain"],
  ["pdf", "application/pdf"],
  ["mobi", "application/x-mobipocket-ebook"],
  ["azw3", "application/vnd.amazon.ebook"],
  ["azw", "application/vnd.amazon.ebook"],
  ["cbz", "application/x-cbz"],
  ["cbr", "application/x-cbr"],
  ["cbt", "application/x-cbt"],
  ["cb7", "application/x-cb7"],
  ["fb2", "application/x-fictionbook+xml"],
  ["chm", "application/vnd.ms-htmlhelp"],
  ["rtf", "application/rtf"],
  ["ofd", "application/ofd"],
  ["caj", "application/caj"],
  ["pptx", "application/vnd.openxmlformats-officedocument.presentationml.presentation"],
  ["ppt", "application/vnd.ms-powerpoint"],
  ["doc", "application/msword"],
  ["xps", "application/vnd.ms-xpsdocument"],
  ["oxps", "application/oxps"],
  ["djvu", "image/vnd.djvu"],
  ["djv", "image/vnd.djvu"],
  ["html", "text/html"],
  ["css", "text/css"],
  ["js", "application/javascript"],
  ["xml", "application/xml"],
  ["xhtml", "application/xhtml+xml"],
  ["opf", "application/oebps-package+xml"],
  ["ncx", "application/x-dtbncx+xml"],
  ["mp3", "audio/mpeg"],
  ["wav", "audio/wav"],
  ["ogg", "audio/ogg"],
  ["mp4", "video/mp4"],
  ["webm", "video/webm"],
  ["avi", "video/x-msvideo"],
  ["wmv", "video/x-ms-wmv"],
  ["flv", "video/x-flv"],
  ["m3u8", "application/x-mpegURL"],
  ["ts", "video/MP2T"],
  ["3gp", "video/3gpp"],
  ["3g2", "video/3gpp2"],
  ["db", "application/x-sqlite3"],
];

const typeOf = new Map([...types, ["vlb", "application/vnd.veldo.vlb"]]);

// If a type has several extensions, the first one should win, so the pairs are inserted in reverse order.
const extensionOf = new Map([
  ...types.map(([extension, type]) => [type, extension] as const).reverse(),
  ["text/rtf", "rtf"],
  ["application/x-ofd", "ofd"],
  ["application/x-caj", "caj"],
]);

export function getMimeType(extension: string): string | undefined {
  return typeOf.get(extension);
}

/** Returns "" for an unknown type. For an unknown image type, returns the part after the slash. */
export function getExtension(type: string): string {
  return extensionOf.get(type) ?? (type.startsWith("image/") ? type.slice("image/".length) : "");
}
