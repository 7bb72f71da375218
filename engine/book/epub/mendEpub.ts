// If the package document is missing or lists no chapters, a new one is generated that lists the
// chapters in the order of the archive.

import type { Archive } from "../zip";

const containerName = "META-INF/container.xml";
const packageName = "pavrik-package.opf";

/** The archive as it is; then with a new reference to its package document; then with a generated package document. */
export function* readings(archive: Archive): Generator<Archive> {
  yield archive;
  const own = archive.names.find((name) => /\.opf$/i.test(name));
  if (own) yield withTexts(archive, { [containerName]: containerTo(own) });
  yield withTexts(archive, {
    [containerName]: containerTo(packageName),
    [packageName]: packageOf(archive.names),
  });
}

function withTexts(archive: Archive, texts: Record<string, string>): Archive {
  return { ...archive, readText: async (name) => texts[name] ?? archive.readText(name) };
}

function containerTo(path: string): string {
  return `<container xmlns="urn:oasis:names:tc:opendocument:xmlns:container" version="1.0"><rootfiles>
<rootfile full-path="${escapeAttribute(path)}" media-type="application/oebps-package+xml"/></rootfiles></container>`;
}

const types: [RegExp, string][] = [
  [/\.(xhtml|html?|xml)$/i, "application/xhtml+xml"],
  [/\.ncx$/i, "application/x-dtbncx+xml"],
  [/\.jpe?g$/i, "image/jpeg"],
  [/\.png$/i, "image/png"],
];

function packageOf(names: string[]): string {
  const items: string[] = [];
  const chapters: string[] = [];
  let contents = "";
  for (const [i, name] of names.entries()) {
    const type = types.find(([pattern]) => pattern.test(name))?.[1];
    if (!type || name.startsWith("META-INF/")) continue;
    const href = escapeAttribute(name.split("/").map(encodeURIComponent).join("/"));
    const isContents = /(^|\/)(nav|toc)\.x?html?$/i.test(name);
    const properties = isContents ? ' properties="nav"' : "";
    items.push(`<item id="i${i}" href="${href}" media-type="${type}"${properties}/>`);
    if (type.endsWith("ncx+xml")) contents = ` toc="i${i}"`;
    if (type === "application/xhtml+xml" && !isContents) chapters.push(`<itemref idref="i${i}"/>`);
  }
  return `<package xmlns="http://www.idpf.org/2007/opf" version="2.0"><metadata/>
<manifest>${items.join("")}</manifest><spine${contents}>${chapters.join("")}</spine></package>`;
}

function escapeAttribute(text: string): string {
  return text.replace(/&/g, "&amp;").replace(/"/g, "&quot;").replace(/</g, "&lt;");
}
